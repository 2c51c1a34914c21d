import { withSpinner } from '../core/api/http'
import { extensionOf, fetchFile, toBlob } from '../core/files/content'
import { ask } from '../kit/messages'

/** Begins each frame of a GIF that has several. */
// oxlint-disable-next-line no-control-regex -- these are the bytes of the file
const gifFrame = /\x21\xf9\x04[^]{4}\0/g
const webpAnimationFlag = 2

function isMoving(bytes: string) {
  if (bytes.startsWith('GIF')) return (bytes.match(gifFrame)?.length ?? 0) > 1
  return /^RIFF[^]{4}WEBPVP8X/.test(bytes) && (bytes.charCodeAt(20) & webpAnimationFlag) > 0
}

async function lossOf(file: Blob) {
  if (file.type.startsWith('image/svg')) return '这是矢量图，编辑后放大会模糊。'
  return isMoving(new TextDecoder('latin1').decode(await file.arrayBuffer())) ? '这张图会动，编辑后就不动了。' : ''
}

/** These are pixels already, and stand still. */
const stillFormats = ['.jpg', '.png', '.avif']

/** Returns whether a picture may become one of still pixels, as drawing on it makes it. Its owner is asked if that loses something. */
export async function mayFlatten(url: string): Promise<boolean> {
  if (!url || stillFormats.includes(extensionOf(url))) return true
  // The sheet reports a picture that can't be loaded.
  const file = await withSpinner(url.startsWith('data:') ? toBlob(url) : fetchFile(url)).catch(() => undefined)
  const loss = file && (await lossOf(file))
  return !loss || (await ask(`${loss}要编辑吗？`, { yes: '编辑' })) === 'yes'
}
