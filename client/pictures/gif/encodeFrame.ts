// Every frame is encoded alone, with colours of its own, and the frames are then joined. So a long video never has to fit
// into memory as pixels, and a change of scene doesn't spoil the colours.
import { encode } from 'modern-gif'

const headerSize = 13
const paletteSize = 3 * 256
const descriptorSize = 10
const extensionMarker = 0x21
const littleEndian = (value: number) => [value & 255, value >> 8]

/** Returns the blocks of one frame, which is shown for `delay` milliseconds. */
export async function encodeFrame({ width, height, data }: Pick<ImageData, 'width' | 'height' | 'data'>, delay: number) {
  // Five bits a channel are enough for 256 colours, and make a noisy frame four times as fast to encode.
  for (let i = 0; i < data.length; i++) data[i] = (data[i]! & 0xf8) | (data[i]! >> 5)
  const still = new Uint8Array(await encode({ width, height, frames: [{ data }] }))
  let image = headerSize + paletteSize
  while (still[image] === extensionMarker) {
    image += 2
    while (still[image]) image += still[image]! + 1
    image++
  }
  const control = [extensionMarker, 0xf9, 4, 0, ...littleEndian(Math.round(delay / 10)), 0, 0]
  const hasLocalPalette = 0x87
  const descriptor = [...still.subarray(image, image + descriptorSize - 1), hasLocalPalette]
  const palette = still.subarray(headerSize, headerSize + paletteSize)
  return new Blob([Uint8Array.of(...control, ...descriptor), palette, still.subarray(image + descriptorSize, -1)])
}
