/*
 * Browsers write a PNG with the whole colour of each pixel. A worksheet or what a child has written has few colours, and takes a
 * third as numbers in a list of them.
 */

const maxColours = 256

/** Returns the colours of the pixels, and rows of their numbers, or undefined if there are too many colours. */
function numberColours(pixels: Uint32Array, width: number) {
  const numbers = new Map<number, number>()
  // Each row begins with the number of its filter, 0 for none.
  const rows = new Uint8Array(pixels.length + pixels.length / width)
  let [before, number, at] = [-1, 0, 0]
  for (let i = 0; i < pixels.length; i++) {
    const pixel = pixels[i]!
    if (i % width === 0) at++
    if (pixel !== before) {
      number = numbers.get(pixel) ?? numbers.size
      if (number === maxColours) return undefined
      numbers.set(pixel, number)
      before = pixel
    }
    rows[at++] = number
  }
  return { colours: Uint32Array.from(numbers.keys()), rows }
}

const checksums = Uint32Array.from({ length: 256 }, (_, byte) => {
  let sum = byte
  for (let bit = 0; bit < 8; bit++) sum = (sum >>> 1) ^ (sum & 1 ? 0xedb88320 : 0)
  return sum
})

function chunk(name: string, content: Uint8Array) {
  const bytes = new Uint8Array(content.length + 12)
  const [view, end] = [new DataView(bytes.buffer), content.length + 8]
  view.setUint32(0, content.length)
  bytes.set(new TextEncoder().encode(name), 4)
  bytes.set(content, 8)
  const sum = bytes.subarray(4, end).reduce((sum, byte) => checksums[(sum ^ byte) & 255]! ^ (sum >>> 8), -1)
  view.setUint32(end, ~sum)
  return bytes
}

/** Returns a PNG of pixels as a canvas has them, or undefined if they have more than 256 colours. */
export async function indexedPng(pixels: Uint32Array, width: number): Promise<Blob | undefined> {
  const numbered = numberColours(pixels, width)
  if (!numbered) return undefined
  const header = new DataView(new ArrayBuffer(13))
  header.setUint32(0, width)
  header.setUint32(4, pixels.length / width)
  header.setUint8(8, 8) // bits for each number
  header.setUint8(9, 3) // the pixels are numbers
  const channels = new Uint8Array(numbered.colours.buffer)
  const packed = new Blob([numbered.rows]).stream().pipeThrough(new CompressionStream('deflate'))
  const parts = [
    new Uint8Array([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]),
    chunk('IHDR', new Uint8Array(header.buffer)),
    chunk(
      'PLTE',
      channels.filter((_, i) => i % 4 < 3),
    ),
    chunk(
      'tRNS',
      channels.filter((_, i) => i % 4 === 3),
    ),
    chunk('IDAT', new Uint8Array(await new Response(packed).arrayBuffer())),
    chunk('IEND', new Uint8Array()),
  ]
  return new Blob(parts, { type: 'image/png' })
}
