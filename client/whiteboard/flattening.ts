import { getMimeType } from '../core/files/content'
import { ask } from '../kit/messages'

const losses: Record<string, string> = {
  'image/gif': '动图编辑后就不动了。',
  'image/svg+xml': '这是矢量图，编辑后放大会模糊。',
}

/** Returns the type of a picture. The server names a file after its type; an address within a lesson file has no name in it. */
const typeOf = async (url: string) =>
  /^(blob|data):/.test(url) ? (await fetch(url)).headers.get('content-type') : getMimeType(url)

/** Returns whether a picture may become one of still pixels, as drawing on it makes it. Its owner is asked if that loses something. */
export async function mayFlatten(url: string): Promise<boolean> {
  // A picture that can't be read is reported by the sheet that shows it.
  const type = await typeOf(url).catch(() => undefined)
  const loss = type && losses[type]
  return !loss || (await ask(`${loss}要编辑吗？`, { yes: '编辑' })) === 'yes'
}
