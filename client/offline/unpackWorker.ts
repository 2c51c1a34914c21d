import { cutJson, type EmbeddedMedium } from '../../records/jsonPieces'
// oxlint-disable-next-line import/default -- Vite inlines this worker
import GunzipWorker from './gunzipWorker?worker&inline'

/** A medium goes to the page as a data URL, as a blob, or as the bytes for one. */
export type PostedMedium = string | Blob | { type: string; bytes: Uint8Array<ArrayBuffer> }

/**
 * A blob with its object URL takes the browser almost a millisecond, which is longer than unzipping a small medium. So small
 * pictures and sounds stay data URLs, up to a total: unlike blobs, they can't be moved out of memory.
 */
const inline = { types: /^(image|audio)\/[\w.+-]+$/, maxLength: 2 ** 19, maxTotal: 150_000_000 }
let inlineTotal = 0

/** Newer browsers decode base64 themselves, many times faster. */
const { fromBase64 = decodeBase64 } = Uint8Array as { fromBase64?: typeof decodeBase64 }

function decodeBase64(base64: string) {
  const text = atob(base64)
  const bytes = new Uint8Array(text.length)
  for (let i = 0; i < text.length; i++) bytes[i] = text.charCodeAt(i)
  return bytes
}

const scratch: Uint8Array & { setFromBase64?: (base64: string) => unknown } = new Uint8Array(inline.maxLength)

/** Returns a data URL. Its base64 is decoded only to check it, if possible without taking new memory. */
function toDataUrl(type: string, base64: string) {
  const url = `data:${type};base64,${base64}`
  // Reading from the URL joins its parts, which posting it would otherwise do a second time.
  const data = url.slice(url.length - base64.length)
  if (scratch.setFromBase64) scratch.setFromBase64(data)
  else atob(data)
  return url
}

/**
 * Returns a medium for posting, or undefined if it is not base64. Making a blob takes 2 ms a megabyte: the otherwise idle page
 * does it for a medium of one block, and would freeze over a larger one.
 */
async function store({ type, blocks }: EmbeddedMedium): Promise<PostedMedium | undefined> {
  const parts: Blob[] = []
  let bytes: Uint8Array<ArrayBuffer> | undefined
  for await (const block of blocks) {
    const isSmall = !bytes && block.length <= inline.maxLength && inline.types.test(type)
    if (bytes) parts.push(new Blob([bytes]))
    try {
      if (isSmall && (inlineTotal += block.length) <= inline.maxTotal) return toDataUrl(type, block)
      bytes = fromBase64(block)
    } catch {
      return undefined
    }
  }
  return parts.length ? new Blob([...parts, bytes!], { type }) : { type, bytes: bytes! }
}

const buffersOf = (medium?: PostedMedium) =>
  typeof medium === 'object' && !(medium instanceof Blob) ? [medium.bytes.buffer] : []

/** Yields the content of a file. Unzipping takes as long as parsing, so a second worker does it at the same time. */
async function* contentOf(file: Blob) {
  const worker = new GunzipWorker()
  const reader = new ReadableStream<Uint8Array[]>({
    start(controller) {
      worker.addEventListener('message', ({ data }) => (data ? controller.enqueue(data) : controller.close()))
      worker.addEventListener('error', (event) => controller.error(event))
    },
  }).getReader()
  // oxlint-disable-next-line unicorn/require-post-message-target-origin -- a worker has none
  worker.postMessage(file)
  for (let read = await reader.read(); !read.done; read = await reader.read()) yield* read.value
}

/** Posts the pieces of a file's JSON as they are read, because the page would freeze on receiving them all at once. */
async function unpack(file: Blob) {
  for await (const piece of cutJson(contentOf(file), store))
    postMessage(piece, { transfer: [...piece.contents.values()].flatMap(buffersOf) })
}

// `reportError` turns a rejection into the worker's error event, which the page listens for.
addEventListener('message', ({ data }: MessageEvent<Blob>) => unpack(data).catch(reportError))
