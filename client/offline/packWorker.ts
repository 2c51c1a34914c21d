import { contentMarker } from '../../records/jsonPieces'
import { toBase64 } from '../core/files/content'

/** Matches the end of a content field's name, and the object URL in the field. */
const contentField = new RegExp(`(${contentMarker}[^"]{0,100}": ?")(blob:[^"]+)`)

/** A multiple of 3, so that the base64 of the chunks can be joined. */
const chunkBytes = 3 * 2 ** 20

/** Fetching a medium is mostly waiting, so this many are under way at once. */
const mediaAhead = 16

export interface Packed {
  file: Blob
  /** the object URLs of the media that were left out */
  unreadable: string[]
}

const unreadable = new Set<string>()
const nothing = { blob: new Blob(), start: '' }

/** Fetches a medium and encodes its first chunk, which for most is all of it. */
async function startReading(url: string) {
  if (unreadable.has(url)) return nothing
  try {
    const blob = await (await fetch(url)).blob()
    return { blob, start: `data:${blob.type};base64,${await toBase64(blob.slice(0, chunkBytes))}` }
  } catch {
    unreadable.add(url)
    return nothing
  }
}

/** Yields a part of a file's JSON, with every object URL replaced by its content as a data URL. */
async function* withMedia(json: string) {
  const parts = json.split(contentField)
  const isUrl = (i: number) => i % 3 === 2
  const urls = parts.filter((_, i) => isUrl(i))
  const reading = urls.splice(0, mediaAhead).map(startReading)
  for (const [i, part] of parts.entries()) {
    if (!isUrl(i)) {
      yield part
      continue
    }
    const { blob, start } = await reading.shift()!
    if (urls.length) reading.push(startReading(urls.shift()!))
    yield start
    for (let from = chunkBytes; from < blob.size && !unreadable.has(part); from += chunkBytes)
      yield await toBase64(blob.slice(from, from + chunkBytes)).catch(() => (unreadable.add(part), ''))
  }
}

async function* textOf(parts: readonly Blob[]) {
  for (const part of parts) yield* withMedia(await part.text())
}

async function pack(parts: readonly Blob[]): Promise<Packed> {
  const known = unreadable.size
  const texts = textOf(parts)
  const stream = new ReadableStream<string>({
    async pull(controller) {
      const { value, done } = await texts.next()
      if (done) controller.close()
      else controller.enqueue(value)
    },
  })
  const packed = stream.pipeThrough(new TextEncoderStream()).pipeThrough(new CompressionStream('gzip'))
  const file = await new Response(packed, { headers: { 'Content-Type': 'application/gzip' } }).blob()
  // The beginning of a medium may be in the file already, so the file is made again without it.
  return unreadable.size > known ? pack(parts) : { file, unreadable: [...unreadable] }
}

addEventListener('message', ({ data }: MessageEvent<Blob[]>) => pack(data).then(postMessage, reportError))
