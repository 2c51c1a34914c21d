import { withSpinner } from '../core/api/http'
import { extensionOf, fetchFile, toBlob } from '../core/files/content'
import { ask } from '../kit/messages'
import { isMoving } from './isMoving'

async function lossOf(file: Blob) {
  if (file.type.startsWith('image/svg')) return '这是矢量图，编辑后放大会模糊。'
  return isMoving(new TextDecoder('latin1').decode(await file.arrayBuffer())) ? '这张图会动，编辑后就不动了。' : ''
}

/** Returns whether a picture may become one of still pixels, as drawing on it makes it. Its owner is asked if that loses something. */
export async function mayFlatten(url: string): Promise<boolean> {
  if (!url || extensionOf(url) === '.jpg') return true
  // The sheet reports a picture that can't be loaded.
  const file = await withSpinner(url.startsWith('data:') ? toBlob(url) : fetchFile(url)).catch(() => undefined)
  const loss = file && (await lossOf(file))
  return !loss || (await ask(`${loss}要编辑吗？`, { yes: '编辑' })) === 'yes'
}
