import { extensionOf } from '../core/files/content'
import { ask } from '../kit/messages'

const losses: Record<string, string> = {
  '.gif': '动图编辑后就不动了。',
  '.svg': '这是矢量图，编辑后放大会模糊。',
}

/** Returns whether a picture may become one of still pixels, as drawing on it makes it. Its owner is asked if that loses something. */
export async function mayFlatten(url: string): Promise<boolean> {
  const loss = losses[extensionOf(url)]
  return !loss || (await ask(`${loss}要编辑吗？`, { yes: '编辑' })) === 'yes'
}
