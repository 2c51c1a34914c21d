import { captureFrame } from './captureFrame'
import type { FrameTask } from './frameWorker'
import { joinFrames } from './joinFrames'

interface Conversion {
  /** milliseconds of the video between two frames, and milliseconds for which the GIF shows each */
  captureInterval: number
  frameDelay: number
  signal: AbortSignal
  /** receives percentages: up to `capturedPercent` while frames are captured, the rest while they are encoded */
  progress(percent: number): void
  /** receives the message about a capture that will be tried again */
  warn(message: string): void
}

export const capturedPercent = 80
const workerCount = 2
const maxFailuresInARow = 3

/** Returns an error for the user: what failed, followed by the reason. */
const failure = (what: string, cause: unknown) => new Error(what + ((cause as Error).message || '未知错误'), { cause })

/** Starts a worker that lasts until the signal aborts, and returns a function that has it encode one frame at a time. */
function startEncoder(signal: AbortSignal) {
  const worker = new Worker(new URL('./frameWorker.ts', import.meta.url), { type: 'module' })
  const ended = new Promise<never>((_, reject) => {
    worker.addEventListener('error', (error) => reject(failure('转换失败：', error)))
    signal.addEventListener('abort', () => reject(signal.reason))
  }).finally(() => worker.terminate())
  // A failure is reported where a frame is awaited.
  void Promise.allSettled([ended])
  return (task: FrameTask) => {
    const encoded = new Promise<Blob>((resolve) =>
      worker.addEventListener('message', ({ data }) => resolve(data), { once: true }),
    )
    worker.postMessage(task, [task.frame])
    const result = Promise.race([encoded, ended])
    void Promise.allSettled([result])
    return result
  }
}

/** Captures a frame, and tries again after a failure, but not forever. */
async function captureWithRetries(video: HTMLVideoElement, seconds: number, { signal, warn }: Conversion) {
  for (let attempt = 1; ; attempt++) {
    signal.throwIfAborted()
    try {
      return await captureFrame(video, seconds, signal)
    } catch (error) {
      if (signal.aborted || attempt === maxFailuresInARow) throw failure('捕获视频帧时出错：', error)
      warn(failure('捕获帧时出错：', error).message)
    }
  }
}

/**
 * Plays a video and turns it into a GIF of its own size. Pausing the video ends the GIF with the frames taken so far.
 * The message of an error is meant for the user. The workers stop when the signal aborts, which the caller must do in the end.
 */
export async function convert(video: HTMLVideoElement, conversion: Conversion): Promise<Blob> {
  const { captureInterval, frameDelay: delay, signal, progress } = conversion
  const { videoWidth: width, videoHeight: height } = video
  const totalFrames = Math.floor((1000 * video.duration) / captureInterval)
  if (!totalFrames) throw new Error('转换失败：视频比捕获间隔还短！')
  const encoders = Array.from({ length: workerCount }, () => startEncoder(signal))
  await video.play().catch((error: unknown) => {
    throw failure('转换过程中出错：', error)
  })

  const frames: Promise<Blob>[] = []
  while (frames.length < totalFrames && !video.paused) {
    const frame = await captureWithRetries(video, (frames.length * captureInterval) / 1000, conversion)
    // The workers take turns, so the next one is free when its previous frame is done.
    await frames.at(-workerCount)
    frames.push(encoders[frames.length % workerCount]!({ frame, width, height, delay }))
    progress(Math.floor((capturedPercent * frames.length) / totalFrames))
  }
  if (!frames.length) throw new Error('生成的GIF文件无效！')

  const encoded: Blob[] = []
  for (const frame of frames) {
    progress(Math.floor(capturedPercent + ((100 - capturedPercent) * encoded.length) / frames.length))
    encoded.push(await frame)
  }
  return joinFrames(encoded, width, height)
}
