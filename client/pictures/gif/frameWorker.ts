import { encodeFrame } from './encodeFrame'

interface Task {
  bitmap: ImageBitmap
  delay: number
}

async function work({ bitmap, delay }: Task) {
  const { width, height } = bitmap
  const pen = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!
  pen.drawImage(bitmap, 0, 0)
  postMessage(await encodeFrame(pen.getImageData(0, 0, width, height), delay))
}

addEventListener('message', ({ data }: MessageEvent<Task>) => work(data).catch(reportError))
