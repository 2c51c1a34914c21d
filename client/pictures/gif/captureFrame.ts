export type Frame = VideoFrame | ImageBitmap

/** Moves a video to a time, and rejects if the video fails or the signal aborts first. */
async function seek(video: HTMLVideoElement, seconds: number, signal: AbortSignal) {
  const listening = new AbortController()
  await new Promise((resolve, reject) => {
    const fail = () => reject(new Error(video.error?.message))
    video.addEventListener('seeked', resolve, listening)
    video.addEventListener('error', fail, listening)
    signal.addEventListener('abort', fail, listening)
    if (video.error) fail()
    video.currentTime = seconds
  }).finally(() => listening.abort())
}

/** Older browsers have no `VideoFrame`, or one that forgets the rotation of a phone's video. */
const hasVideoFrames = () => 'VideoFrame' in globalThis && 'rotation' in VideoFrame.prototype

/** Returns a video's picture at a time. A `VideoFrame` only refers to the pixels, so the main thread doesn't convert them. */
export async function captureFrame(video: HTMLVideoElement, seconds: number, signal: AbortSignal): Promise<Frame> {
  await seek(video, seconds, signal)
  if (hasVideoFrames()) return new VideoFrame(video)
  const canvas = new OffscreenCanvas(video.videoWidth, video.videoHeight)
  canvas.getContext('2d')!.drawImage(video, 0, 0, canvas.width, canvas.height)
  return canvas.transferToImageBitmap()
}
