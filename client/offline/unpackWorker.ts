import { cutJson, type EmbeddedMedium } from '../../records/jsonPieces'
// oxlint-disable-next-line import/default -- Vite inlines this worker
import GunzipWorker from './gunzipWorker?worker&inline'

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

/** Returns a medium as a data URL or a blob, or undefined if it is not base64. */
async function store({ type, blocks }: EmbeddedMedium) {
  const parts: Blob[] = []
  for await (const block of blocks) {
    const isSmall = !parts.length && block.length <= inline.maxLength && inline.types.test(type)
    try {
      if (isSmall && (inlineTotal += block.length) <= inline.maxTotal) return toDataUrl(type, block)
      parts.push(new Blob([fromBase64(block)], { type }))
    } catch {
      return undefined
    }
  }
  return parts.length > 1 ? new Blob(parts, { type }) : parts[0]
}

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
  for await (const piece of cutJson(contentOf(file), store)) postMessage(piece)
}

// `reportError` turns a rejection into the worker's error event, which the page listens for.
addEventListener('message', ({ data }: MessageEvent<Blob>) => unpack(data).catch(reportError))
