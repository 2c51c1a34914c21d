import type { Frame } from './captureFrame'
import { encodeFrame } from './encodeFrame'

export interface FrameTask {
  frame: Frame
  width: number
  height: number
  /** milliseconds */
  delay: number
}

async function work({ frame, width, height, delay }: FrameTask) {
  const pen = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!
  pen.drawImage(frame, 0, 0, width, height)
  // A video decoder has few buffers, and stalls while they are held.
  frame.close()
  postMessage(await encodeFrame(pen.getImageData(0, 0, width, height), delay))
}

addEventListener('message', ({ data }: MessageEvent<FrameTask>) => work(data).catch(reportError))
