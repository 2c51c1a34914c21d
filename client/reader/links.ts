import type { Item0 } from '../../records/item0'

/**
 * Where an element leads: a page of the lesson, by its number, or an address of the web. Other people write lessons, so
 * nothing else is ever opened.
 */
export function linkOf({ Link }: Pick<Item0, 'Link'>): { page: number } | { address: string } | undefined {
  const link = Link.trim()
  if (/^\d+$/.test(link)) return { page: Number(link) }
  return /^https?:\/\/./i.test(link) ? { address: link } : undefined
}

/** An element that speaks or leads somewhere answers taps. */
export const isActive = (element: Pick<Item0, 'Link' | 'Aufilename'>) => !!element.Aufilename || !!linkOf(element)
