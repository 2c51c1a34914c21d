import { Base64Decoder } from '../../records/base64'
import { cutJson, type EmbeddedMedium, type JsonPiece } from '../../records/jsonPieces'

/** A medium goes to the page as a blob, or as the base64 for a data URL. */
export type PostedMedium = Blob | { type: string; base64: Uint8Array }

/** Every message costs time on both sides, so many pieces and media share one. A piece names its media by their indexes. */
export interface UnpackedBatch {
  media: PostedMedium[]
  pieces: JsonPiece<number>[]
  /** the memory of the base64, which the page sends back */
  memory: ArrayBuffer | undefined
}

/**
 * A blob with its object URL takes the browser almost a millisecond, which is longer than unzipping a small medium. So small
 * pictures and sounds stay data URLs, up to a total: unlike blobs, they can't be moved out of memory.
 */
const inline = { types: /^(image|audio)\/[\w.+-]+$/, maxLength: 2 ** 19, maxTotal: 150_000_000 }
let inlineTotal = 0
/** A large medium is decoded in parts of so many characters of base64, each a blob. A photo is one part. */
const partLength = 2 ** 21

/** The page parses a batch in one go, so its text is short. Registering a blob takes it as long as parsing some text. */
const maxBatchText = 2 ** 17
const textPerBlob = 2 ** 13
const maxBatchBase64 = 2 ** 20

let mediumCount = 0
let media: PostedMedium[] = []
let pieces: JsonPiece<number>[] = []
let textLength = 0
let base64Length = 0
/** The base64 moves to the page without being copied. Its memory is used again, since writing to new memory is slow. */
const memories: ArrayBuffer[] = []

function postBatch() {
  const memory = base64Length ? memories.pop() : undefined
  postMessage({ media, pieces, memory } satisfies UnpackedBatch, { transfer: memory ? [memory] : [] })
  media = []
  pieces = []
  textLength = base64Length = 0
}

/** Adds the base64 of a small medium to the batch. */
function addInline(type: string, parts: readonly Uint8Array[], length: number) {
  if (base64Length + length > maxBatchBase64) postBatch()
  if (!base64Length && !memories.length) memories.push(new ArrayBuffer(maxBatchBase64))
  const base64 = new Uint8Array(memories.at(-1)!, base64Length, length)
  let at = 0
  for (const part of parts) {
    base64.set(part, at)
    at += part.length
  }
  base64Length += length
  media.push({ type, base64 })
}

/** Adds a medium to the batch and returns its index. */
async function store({ type, base64 }: EmbeddedMedium) {
  const decoder = new Base64Decoder()
  const blobs: Blob[] = []
  let parts: Uint8Array[] = []
  let length = 0
  const decodeParts = () => parts.map((part) => decoder.decode(part) as Uint8Array<ArrayBuffer>)
  for await (const part of base64) {
    parts.push(part)
    length += part.length
    if (length <= partLength) continue
    blobs.push(new Blob(decodeParts()))
    parts = []
    length = 0
  }
  const isSmall = !blobs.length && length <= inline.maxLength && inline.types.test(type)
  if (isSmall && (inlineTotal += length) <= inline.maxTotal) addInline(type, parts, length)
  else {
    media.push(new Blob([...blobs, ...decodeParts()], { type }))
    textLength += textPerBlob
  }
  return mediumCount++
}

/** Yields the content of a file, which another worker sends. */
async function* contentFrom(port: MessagePort) {
  const reader = new ReadableStream<Uint8Array[]>({
    start(controller) {
      port.addEventListener('message', ({ data }) => (data ? controller.enqueue(data) : controller.close()))
      port.start()
    },
  }).getReader()
  for (let read = await reader.read(); !read.done; read = await reader.read()) yield* read.value
}

/** Posts the pieces of a file's JSON as they are read, because the page would freeze on receiving them all at once. */
async function unpack(port: MessagePort) {
  for await (const piece of cutJson(contentFrom(port), store)) {
    pieces.push(piece)
    textLength += piece.text.length
    if (textLength > maxBatchText) postBatch()
  }
  postBatch()
}

// `reportError` turns a rejection into the worker's error event, which the page listens for.
addEventListener('message', ({ data, ports: [port] }: MessageEvent<ArrayBuffer>) => {
  if (port) unpack(port).catch(reportError)
  else memories.unshift(data)
})
