import { Explained } from '../Explained'

// Workers import this file, so it must not lead to what needs a window.

/** What a file's content comes as: a data URL, base64 text, bytes or a file. */
export type Content = string | Blob | ArrayBuffer | Uint8Array<ArrayBuffer>

const mimeTypes: Record<string, string> = {
  png: 'image/png',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  gif: 'image/gif',
  webp: 'image/webp',
  bmp: 'image/bmp',
  svg: 'image/svg+xml',
  mp4: 'video/mp4',
  webm: 'video/webm',
  mov: 'video/quicktime',
  mp3: 'audio/mpeg',
  m4a: 'audio/mp4',
  wav: 'audio/wav',
  ogg: 'audio/ogg',
  pdf: 'application/pdf',
  zip: 'application/zip',
  json: 'application/json',
  txt: 'text/plain',
  vtt: 'text/vtt',
  // lesson and scene files
  vorn: 'application/gzip',
  vornc: 'application/gzip',
}

/** Returns the extension in lower case with its dot, or '' for none. */
export const extensionOf = (name: string) => /\.[^./\\]+$/.exec(name)?.[0].toLowerCase() ?? ''

/** Returns what to say of a refused file, if it is a photo as phones take it. */
export const photoAdvice = (extension: string) =>
  /^\.hei[cf]$/.test(extension) ? '浏览器不能显示 HEIC 照片，请换成JPG或PNG格式。' : ''

export const getMimeType = (name: string) => mimeTypes[extensionOf(name).slice(1)] ?? 'application/octet-stream'

export async function toBlob(content: Content, type = ''): Promise<Blob> {
  if (typeof content !== 'string') return content instanceof Blob ? content : new Blob([content], { type })
  const url = content.startsWith('data:') ? content : `data:${type};base64,${content}`
  return (await fetch(url)).blob()
}

export function toDataUrl(blob: Blob): Promise<string> {
  const reader = new FileReader()
  return new Promise((resolve, reject) => {
    reader.addEventListener('load', () => resolve(reader.result as string))
    reader.addEventListener('error', () => reject(reader.error))
    reader.readAsDataURL(blob)
  })
}

/** A file's content as base64 text. Pieces of a multiple of 3 bytes give texts that join to that of the whole. */
export async function toBase64(blob: Blob): Promise<string> {
  const url = await toDataUrl(blob)
  return url.slice(url.indexOf(',') + 1)
}

export class UnreadableFile extends Explained {
  constructor(cause: unknown) {
    super('文件读取失败，请检查文件格式或权限。', { cause })
  }
}

/**
 * Copies a chosen file into the browser's own storage. The file itself is only a link to the disk, where it may change or go.
 * Fetching it leaves the work to the browser, which keeps large files out of memory.
 */
export async function copyFromDisk(file: Blob): Promise<Blob> {
  const url = URL.createObjectURL(file)
  try {
    const copy = await (await fetch(url)).blob()
    // A file that is cut short meanwhile gives a short copy, and no error.
    if (copy.size !== file.size) throw new Error('The file has changed.')
    return copy
  } catch (failure) {
    throw new UnreadableFile(failure)
  } finally {
    URL.revokeObjectURL(url)
  }
}

/** A file's name without its extension. */
export const nameWithoutExtension = ({ name }: File) => name.replace(/\.[^.]*$/, '')

/** Each try to download a file has failed when nothing has arrived for so long. A lost request never gets an answer. */
const maxSilencesMs = [5000, 10_000, 15_000]

interface Reply {
  status: number
  content: Blob
}

/** Requests a file. The browser puts it together by itself, which takes a third of the time of `fetch` with its pieces. */
const requestWhole = (location: string, signal: AbortSignal, noteProgress: () => void) =>
  new Promise<Reply>((resolve, reject) => {
    const request = new XMLHttpRequest()
    request.open('GET', location)
    request.responseType = 'blob'
    request.addEventListener('progress', noteProgress)
    request.addEventListener('load', () => resolve({ status: request.status, content: request.response }))
    for (const event of ['error', 'abort']) request.addEventListener(event, () => reject(new Error('下载失败')))
    signal.addEventListener('abort', () => request.abort())
    request.send()
  })

/** Requests a file with a priority, or past the browser's cache. */
async function requestPieces(location: string, noteProgress: () => void, options: RequestInit): Promise<Reply> {
  const { status, headers, body } = await fetch(location, options)
  const pieces = new TransformStream<Uint8Array<ArrayBuffer>, Uint8Array<ArrayBuffer>>({
    transform(piece, stream) {
      noteProgress()
      stream.enqueue(piece)
    },
  })
  return { status, content: await new Response(body?.pipeThrough(pieces), { headers }).blob() }
}

async function tryToDownload(location: string, maxSilenceMs: number, { signal, ...options }: RequestInit): Promise<Blob> {
  const ending = new AbortController()
  const end = () => ending.abort()
  let timer = setTimeout(end, maxSilenceMs)
  signal?.addEventListener('abort', end)
  function noteProgress() {
    clearTimeout(timer)
    timer = setTimeout(end, maxSilenceMs)
  }
  try {
    const { status, content } = await (options.priority || options.cache
      ? requestPieces(location, noteProgress, { ...options, signal: ending.signal })
      : requestWhole(location, ending.signal, noteProgress))
    if (status >= 400) throw new Error(`下载失败: ${status}`)
    // A network that wants a sign-in answers with its own page.
    if (/html/.test(content.type)) throw new Error('下载失败')
    return content
  } finally {
    clearTimeout(timer)
    signal?.removeEventListener('abort', end)
  }
}

/** Shows a file in the pictures that still wait for a lost request for it. It has come by another one, and is in the cache. */
function showArrived(location: string) {
  const { href } = new URL(location, document.baseURI)
  for (const picture of document.images) if (picture.src === href && !picture.complete) picture.src = href
}

/** Downloads a whole file, with another try when the network fails. */
export async function download(location: string, signal?: AbortSignal, priority?: RequestPriority): Promise<Blob> {
  for (let tries = 0; ; tries++) {
    try {
      // Otherwise it would wait for the lost request, whose answer the browser's cache still expects.
      const cache = tries ? 'reload' : undefined
      const file = await tryToDownload(location, maxSilencesMs[tries]!, { signal, priority, cache })
      if (tries) showArrived(location)
      return file
    } catch (error) {
      if (signal?.aborted) throw error
      if (tries + 1 === maxSilencesMs.length) throw new Explained((error as Error).message, { cause: error })
    }
  }
}

/** Downloads a file and names it after the last segment of its URL. */
export async function fetchFile(location: string): Promise<File> {
  const content = await download(location)
  return new File([content], location.split('?')[0]!.split('/').pop()!, { type: content.type })
}
