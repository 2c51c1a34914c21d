import { type EmbeddedMedium, readJsonWithMedia, UnreadableMedium } from '../../../records/jsonWithMedia'
// oxlint-disable-next-line import/default -- Vite inlines this worker
import GunzipWorker from './gunzipWorker?worker&inline'

export interface Unpacked {
  json: unknown
  /** the embedded media, each with the record and the content field that it belongs in */
  media: { record: Record<string, unknown>; field: string; blob: Blob }[]
}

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
  const reader = new ReadableStream<Uint8Array>({
    start(controller) {
      worker.addEventListener('message', ({ data }) => (data ? controller.enqueue(data) : controller.close()))
      worker.addEventListener('error', (event) => controller.error(event))
    },
  }).getReader()
  // oxlint-disable-next-line unicorn/require-post-message-target-origin -- a worker has none
  worker.postMessage(file)
  for (let read = await reader.read(); !read.done; read = await reader.read()) yield read.value
}

/** Returns the content of a file, or a message that names the medium that can't be read. */
async function unpack(file: Blob): Promise<Unpacked | string> {
  const media: Unpacked['media'] = []

  function addMedium({ records, field, type, base64 }: EmbeddedMedium) {
    try {
      media.push({ record: records.at(-1)!, field, blob: new Blob([fromBase64(base64)], { type }) })
      return ''
    } catch {
      return undefined // The reader reports it.
    }
  }

  try {
    return { json: await readJsonWithMedia(contentOf(file), addMedium), media }
  } catch (error) {
    if (error instanceof UnreadableMedium) return error.message
    throw error
  }
}

// `reportError` turns a rejection into the worker's error event, which the page listens for.
addEventListener('message', ({ data }: MessageEvent<Blob>) => unpack(data).then(postMessage, reportError))
