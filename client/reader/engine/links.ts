import type { Item0 } from '../../../records/item0'

/** An address as it is usually written, such as "www.example.cn/songs". */
const bareAddress = /^([\p{L}\p{N}-]+\.)+\p{L}{2,}(:\d+)?([/?#]|$)/u

/**
 * Returns the target of an element's link: a page number, a web address or the question board. Lessons are untrusted
 * input, so nothing else is ever opened.
 */
export function linkOf({ Link }: Pick<Item0, 'Link'>): { page: number } | { address: string } | 'board' | undefined {
  const link = Link.trim()
  if (link === '【AI】') return 'board'
  if (/^\d+$/.test(link)) return { page: Number(link) }
  if (/^https?:\/\/./i.test(link)) return { address: link }
  return bareAddress.test(link) ? { address: `https://${link}` } : undefined
}

export function leadsToPage(element: Pick<Item0, 'Link'>) {
  const link = linkOf(element)
  return typeof link === 'object' && 'page' in link
}

/** An element with a sound or a link reacts to taps. */
export const isClickable = (element: Pick<Item0, 'Link' | 'Aufilename'>) => !!element.Aufilename || !!linkOf(element)
