import type { Size } from '../ink/pictures'
import { notifyError } from '../kit/messages'

/** How long the browser's chooser takes to leave the screen, in milliseconds. */
const chooserDelay = 1000

/** Returns a picture of the screen, window or tab that the user chooses, or undefined when he declines. */
export async function captureScreen(): Promise<ImageBitmap | undefined> {
  if (!navigator.mediaDevices?.getDisplayMedia) return notifyError('这台设备不能截屏！')
  let stream: MediaStream | undefined
  try {
    stream = await navigator.mediaDevices.getDisplayMedia({ video: { cursor: 'always' } as MediaTrackConstraints, audio: false })
    const video = Object.assign(document.createElement('video'), { srcObject: stream, muted: true })
    await video.play()
    await new Promise((resolve) => setTimeout(resolve, chooserDelay))
    return await createImageBitmap(video)
  } catch {
    return undefined // declined
  } finally {
    for (const track of stream?.getTracks() ?? []) track.stop()
  }
}

let printFrame: HTMLIFrameElement | undefined

/** Prints a picture as large as one page of paper allows, upright or sideways as it is itself. Its frame stays until the next print, since printing may outlast the call. */
export async function printPicture(file: Blob, { width, height }: Size) {
  printFrame?.remove()
  printFrame = Object.assign(document.createElement('iframe'), { ariaHidden: 'true', tabIndex: -1 })
  printFrame.style.cssText = 'position: fixed; width: 0; height: 0; border: 0'
  document.body.append(printFrame)
  const page = printFrame.contentWindow!
  const style = page.document.createElement('style')
  style.textContent = `
    @page { size: ${width > height ? 'landscape' : 'portrait'}; margin: 8mm }
    html, body { height: 100%; margin: 0; overflow: hidden }
    img { display: block; width: 100%; height: 100%; object-fit: contain; object-position: top }`
  page.document.head.append(style)
  const image = Object.assign(page.document.createElement('img'), { src: URL.createObjectURL(file) })
  page.document.body.append(image)
  await image.decode()
  URL.revokeObjectURL(image.src)
  page.print()
}
