import { type EmbeddedMedium, readJsonWithMedia, UnreadableMedium } from '../../records/jsonWithMedia'
// oxlint-disable-next-line import/default -- Vite inlines this worker
import GunzipWorker from './gunzipWorker?worker&inline'

/** A record of the JSON, and the content field in it that a medium belongs in. */
type Place = { record: Record<string, unknown>; field: string }

/** The worker posts each medium as it is found, and at last the JSON with the places of the media in the same order. */
export type UnpackMessage =
  | { kind: 'blob'; blob: Blob }
  | { kind: 'bytes'; type: string; buffer: ArrayBuffer }
  | { kind: 'done'; json: unknown; places: Place[] }
  | { kind: 'refused'; reason: string }

const post = (message: UnpackMessage, transfer: Transferable[] = []) => postMessage(message, { transfer })

/**
 * Making a blob takes some 0.4 ms, and 2 ms a megabyte. The otherwise idle page does it for media of middle size. Larger ones
 * would freeze it, and with thousands of small ones their object URLs keep it busy enough.
 */
const isForPage = ({ byteLength }: ArrayBuffer) => byteLength > 200_000 && byteLength < 4_000_000

/** Newer browsers decode base64 themselves, many times faster. */
const { fromBase64 = decodeBase64 } = Uint8Array as { fromBase64?: typeof decodeBase64 }

function decodeBase64(base64: string) {
  const text = atob(base64)
  const bytes = new Uint8Array(text.length)
  for (let i = 0; i < text.length; i++) bytes[i] = text.charCodeAt(i)
  return bytes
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

async function unpack(file: Blob) {
  const places: Place[] = []

  function postMedium({ records, field, type, base64 }: EmbeddedMedium) {
    try {
      const { buffer } = fromBase64(base64)
      if (isForPage(buffer)) post({ kind: 'bytes', type, buffer }, [buffer])
      else post({ kind: 'blob', blob: new Blob([buffer], { type }) })
    } catch {
      return undefined // The reader reports it.
    }
    places.push({ record: records.at(-1)!, field })
    return ''
  }

  try {
    post({ kind: 'done', json: await readJsonWithMedia(contentOf(file), postMedium), places })
  } catch (error) {
    if (!(error instanceof UnreadableMedium)) throw error
    post({ kind: 'refused', reason: error.message })
  }
}

// `reportError` turns a rejection into the worker's error event, which the page listens for.
addEventListener('message', ({ data }: MessageEvent<Blob>) => unpack(data).catch(reportError))
