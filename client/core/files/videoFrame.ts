import { clamp } from '../../../records/clamp'

const timeoutMs = 15_000

const once = (video: HTMLVideoElement, event: string) =>
  new Promise((resolve) => video.addEventListener(event, resolve, { once: true }))

async function captureFrame(video: HTMLVideoElement, frame: number, quality: number): Promise<string> {
  await once(video, 'loadeddata')
  if (!video.videoWidth) throw new Error('无法获取视频尺寸信息，这台设备可能不支持它的编码（如 HEVC）')
  const seeked = once(video, 'seeked')
  video.currentTime = clamp(frame / 30, 0, video.duration - 0.1)
  await seeked
  const canvas = document.createElement('canvas')
  canvas.width = video.videoWidth
  canvas.height = video.videoHeight
  try {
    canvas.getContext('2d')!.drawImage(video, 0, 0)
    return canvas.toDataURL('image/jpeg', quality)
  } catch (failure) {
    throw new Error(`截取视频帧失败: ${(failure as Error).message}`, { cause: failure })
  }
}

/** Returns an early frame of a video as a JPEG data URL. `frame` assumes 30 frames a second. */
export async function getVideoFrame(source: string, frame = 5, quality = 0.95): Promise<string> {
  const video = document.createElement('video')
  video.muted = true
  video.preload = 'auto'
  let timer = 0
  const failure = new Promise<never>((_, reject) => {
    const reason = '视频加载失败，文件可能已损坏，或者这台设备不支持它的格式'
    video.addEventListener('error', () => reject(new Error(reason, { cause: video.error })))
    timer = window.setTimeout(() => reject(new Error('视频处理超时')), timeoutMs)
  })
  video.src = source
  try {
    return await Promise.race([captureFrame(video, frame, quality), failure])
  } finally {
    clearTimeout(timer)
    video.removeAttribute('src')
    video.load()
  }
}
