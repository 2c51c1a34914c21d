import { runWorker } from '../../core/files/worker'
import { joinFrames } from './joinFrames'

interface Conversion {
  /** milliseconds of the video between two frames, and milliseconds for which the GIF shows each */
  captureInterval: number
  frameDelay: number
  signal: AbortSignal
  /** receives percentages: up to `capturedPercent` while frames are captured, the rest while they are encoded */
  progress(percent: number): void
  captureFailed(error: unknown): void
}

export const capturedPercent = 80
const workers = 2
/** The capture waits when this many frames are not yet encoded, because each takes megabytes. */
const maxBacklog = 8
const maxFailuresInARow = 3

/** Seeks to a time and returns the picture there. */
async function capture(video: HTMLVideoElement, seconds: number, canvas: OffscreenCanvas, signal: AbortSignal) {
  const listening = new AbortController()
  await new Promise((resolve, reject) => {
    const fail = () => reject(new Error(video.error?.message))
    video.addEventListener('seeked', resolve, listening)
    video.addEventListener('error', fail, listening)
    signal.addEventListener('abort', fail, listening)
    if (video.error) fail()
    video.currentTime = seconds
  }).finally(() => listening.abort())
  canvas.getContext('2d')!.drawImage(video, 0, 0, canvas.width, canvas.height)
  return canvas.transferToImageBitmap()
}

/** Plays a video and turns it into a GIF of its own size. Pausing the video ends the GIF with the frames taken so far. */
export async function convert(video: HTMLVideoElement, conversion: Conversion): Promise<Blob> {
  const { captureInterval, frameDelay, signal, progress, captureFailed } = conversion
  const canvas = new OffscreenCanvas(video.videoWidth, video.videoHeight)
  const totalFrames = Math.floor((1000 * video.duration) / captureInterval)
  if (!totalFrames) throw new Error('视频比捕获间隔还短！')
  const frames: Promise<Blob>[] = []

  async function encode(bitmap: ImageBitmap, previous?: Promise<Blob>) {
    await previous
    signal.throwIfAborted()
    const worker = new Worker(new URL('./frameWorker.ts', import.meta.url), { type: 'module' })
    return runWorker<Blob>(worker, { bitmap, delay: frameDelay }, [bitmap])
  }

  await video.play()
  let failures = 0
  while (frames.length < totalFrames && !video.paused) {
    await frames.at(-maxBacklog)
    signal.throwIfAborted()
    try {
      const bitmap = await capture(video, (frames.length * captureInterval) / 1000, canvas, signal)
      const frame = encode(bitmap, frames.at(-workers))
      // A failure is reported where the frame is awaited, which may be much later.
      void Promise.allSettled([frame])
      frames.push(frame)
      failures = 0
      progress(Math.floor((capturedPercent * frames.length) / totalFrames))
    } catch (error) {
      if (signal.aborted || ++failures === maxFailuresInARow) throw error
      captureFailed(error)
    }
  }
  if (!frames.length) throw new Error('生成的GIF文件无效！')

  const encoded: Blob[] = []
  for (const frame of frames) {
    progress(Math.floor(capturedPercent + ((100 - capturedPercent) * encoded.length) / frames.length))
    encoded.push(await frame)
    signal.throwIfAborted()
  }
  return joinFrames(encoded, canvas.width, canvas.height)
}
