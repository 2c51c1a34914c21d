/** Matches the start of an embedded file. Quotes inside JSON strings are escaped, so no title or note can match. */
const contentStart = /("\w{1,9}filecontent\w{0,9}":\s*")data:([\w/+.-]*)[\w;=-]*;base64,/
/** This many characters are held back, because a match may span two chunks. */
const maxStartLength = 300

/** A lesson file's records, and its media by the placeholders that replace them in the records. */
export interface Unpacked {
  lessons: unknown
  media: Map<string, Blob>
}

function base64ToBlob(base64: string, type: string) {
  const text = atob(base64)
  const bytes = new Uint8Array(text.length)
  for (let i = 0; i < text.length; i++) bytes[i] = text.charCodeAt(i)
  return new Blob([bytes], { type })
}

/** Reads a lesson file, gzipped or not. Media are cut out of the stream, so the JSON that is parsed stays small. */
async function unpack(file: Blob): Promise<Unpacked> {
  const [first, second] = new Uint8Array(await file.slice(0, 2).arrayBuffer())
  const bytes = first === 0x1f && second === 0x8b ? file.stream().pipeThrough(new DecompressionStream('gzip')) : file.stream()
  const media = new Map<string, Blob>()
  const texts: string[] = []
  let rest = ''
  /** the embedded file that is being read */
  let embedded: { type: string; chunks: string[] } | undefined

  /** Splits text into JSON and media. Returns the rest that has to wait for the next chunk. */
  function consume(text: string): string {
    if (embedded) {
      const end = text.indexOf('"')
      embedded.chunks.push(end < 0 ? text : text.slice(0, end))
      if (end < 0) return ''
      const name = `media ${media.size}`
      media.set(name, base64ToBlob(embedded.chunks.join(''), embedded.type))
      embedded = undefined
      texts.push(name)
      return consume(text.slice(end))
    }
    const found = contentStart.exec(text)
    const length = found ? found.index + found[1]!.length : Math.max(0, text.length - maxStartLength)
    texts.push(text.slice(0, length))
    if (!found) return text.slice(length)
    embedded = { type: found[2]!, chunks: [] }
    return consume(text.slice(found.index + found[0].length))
  }

  const reader = bytes.pipeThrough(new TextDecoderStream()).getReader()
  for (let read = await reader.read(); !read.done; read = await reader.read()) rest = consume(rest + read.value)
  return { lessons: JSON.parse([...texts, rest].join('')), media }
}

// `reportError` turns a rejection into the worker's error event, which the page listens for.
addEventListener('message', ({ data }: MessageEvent<Blob>) => unpack(data).then(postMessage, reportError))
