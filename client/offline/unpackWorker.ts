/** How the content of a file begins in the text of a lesson file. Quotes inside of texts are escaped, so no text can pass for it. */
const beginning = /("\w{1,9}filecontent\w{0,9}":\s*")data:([\w/+.-]*)[\w;=-]*;base64,/
/** characters: the longest such beginning */
const longest = 300

/** A lesson file's records, and its media by the texts that stand for them there. */
export interface Unpacked {
  lessons: unknown
  media: Map<string, Blob>
}

function contentOf(base64: string, type: string) {
  const text = atob(base64)
  const bytes = new Uint8Array(text.length)
  for (let i = 0; i < text.length; i++) bytes[i] = text.charCodeAt(i)
  return new Blob([bytes], { type })
}

/** Reads a lesson file, packed or not. Its media leave the text while it streams by, so the records stay small. */
async function unpack(file: Blob): Promise<Unpacked> {
  const [first, second] = new Uint8Array(await file.slice(0, 2).arrayBuffer())
  const bytes = first === 0x1f && second === 0x8b ? file.stream().pipeThrough(new DecompressionStream('gzip')) : file.stream()
  const media = new Map<string, Blob>()
  const texts: string[] = []
  let waiting = ''
  /** the file that is being read, in pieces */
  let medium: { type: string; pieces: string[] } | undefined

  function sort(read: string): string {
    if (medium) {
      const end = read.indexOf('"')
      medium.pieces.push(end < 0 ? read : read.slice(0, end))
      if (end < 0) return ''
      const name = `medium ${media.size}`
      media.set(name, contentOf(medium.pieces.join(''), medium.type))
      medium = undefined
      texts.push(name)
      return sort(read.slice(end))
    }
    const found = beginning.exec(read)
    const length = found ? found.index + found[1]!.length : Math.max(0, read.length - longest)
    texts.push(read.slice(0, length))
    if (!found) return read.slice(length)
    medium = { type: found[2]!, pieces: [] }
    return sort(read.slice(found.index + found[0].length))
  }

  const reader = bytes.pipeThrough(new TextDecoderStream()).getReader()
  for (let read = await reader.read(); !read.done; read = await reader.read()) waiting = sort(waiting + read.value)
  return { lessons: JSON.parse([...texts, waiting].join('')), media }
}

// Reporting an error makes it the worker's own, which the page hears of.
addEventListener('message', ({ data }: MessageEvent<Blob>) => unpack(data).then(postMessage, reportError))
