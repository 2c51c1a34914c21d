import { Base64Decoder } from '../../records/base64'
import { cutJson, type EmbeddedMedium, type JsonPiece } from '../../records/jsonPieces'

const ascii = new TextEncoder()

/** Every message costs time on both sides, so many pieces and media share one. A piece names its media by their indexes. */
export interface UnpackedBatch {
  /** blobs, and for the media that are data URLs, the end of each in `dataUrls` */
  media: (Blob | number)[]
  pieces: JsonPiece<number>[]
  /** data URLs one after the other, as ASCII; the page sends their memory back */
  dataUrls: Uint8Array<ArrayBuffer> | undefined
}

/**
 * A blob with its object URL takes the browser almost a millisecond, which is longer than unzipping a small medium. So small
 * pictures and sounds stay data URLs, up to a total: unlike blobs, they can't be moved out of memory.
 */
const inline = { types: /^(image|audio)\/[\w.+-]+$/, maxLength: 2 ** 19, maxTotal: 150_000_000 }
let inlineTotal = 0
/** The base64 of a medium, or the next part of a large one. */
const part = new Uint8Array(2 ** 21)
/** The browser takes pieces of this length a third faster than whole photos. */
const blobPieceLength = 200_000

/**
 * The page parses a batch in one go, so its text is short. Registering a blob takes it as long as parsing some text, and several times
 * as long while the browser is busy.
 */
const maxBatchText = 2 ** 17
const textPerBlob = 2 ** 15
const maxBatchDataUrls = 2 ** 20

let mediumCount = 0
let media: UnpackedBatch['media'] = []
let pieces: JsonPiece<number>[] = []
let textLength = 0
let dataUrlsLength = 0
/** The data URLs move to the page without being copied. Their memory is used again, since writing to new memory is slow. */
const memories: ArrayBuffer[] = []

function postBatch() {
  const dataUrls = dataUrlsLength ? new Uint8Array(memories.pop()!, 0, dataUrlsLength) : undefined
  postMessage({ media, pieces, dataUrls } satisfies UnpackedBatch, { transfer: dataUrls ? [dataUrls.buffer] : [] })
  media = []
  pieces = []
  textLength = dataUrlsLength = 0
}

/** Adds a small medium to the batch as a data URL. */
function addInline(type: string, base64: Uint8Array) {
  const start = ascii.encode(`data:${type};base64,`)
  const length = start.length + base64.length
  if (dataUrlsLength + length > maxBatchDataUrls) postBatch()
  if (!dataUrlsLength && !memories.length) memories.push(new ArrayBuffer(maxBatchDataUrls))
  const dataUrl = new Uint8Array(memories.at(-1)!, dataUrlsLength, length)
  dataUrl.set(start)
  dataUrl.set(base64, start.length)
  media.push((dataUrlsLength += length))
}

/** Adds a medium to the batch and returns its index. */
async function store({ type, base64 }: EmbeddedMedium) {
  const decoder = new Base64Decoder()
  const blobs: Blob[] = []
  let length = 0
  function decodePart() {
    const bytes = decoder.decode(part.subarray(0, length))
    const count = Math.ceil(bytes.length / blobPieceLength)
    return Array.from({ length: count }, (_, i) => bytes.subarray(i * blobPieceLength, (i + 1) * blobPieceLength))
  }
  for await (const chunk of base64)
    for (let at = 0; at < chunk.length;) {
      const taken = chunk.subarray(at, at + part.length - length)
      part.set(taken, length)
      at += taken.length
      length += taken.length
      if (length < part.length) continue
      blobs.push(new Blob(decodePart()))
      length = 0
    }
  const isSmall = !blobs.length && length <= inline.maxLength && inline.types.test(type)
  if (isSmall && (inlineTotal += length) <= inline.maxTotal) addInline(type, part.subarray(0, length))
  else {
    media.push(new Blob([...blobs, ...decodePart()], { type }))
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
