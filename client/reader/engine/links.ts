import type { Item0 } from '../../../records/item0'

/**
 * Where an element leads: a page of the lesson, by its number, an address of the web, or the question board. Other people
 * write lessons, so nothing else is ever opened.
 */
export function linkOf({ Link }: Pick<Item0, 'Link'>): { page: number } | { address: string } | 'board' | undefined {
  const link = Link.trim()
  if (link === '【AI】') return 'board'
  if (/^\d+$/.test(link)) return { page: Number(link) }
  return /^https?:\/\/./i.test(link) ? { address: link } : undefined
}

/** An element that speaks or leads somewhere answers taps. */
export const isActive = (element: Pick<Item0, 'Link' | 'Aufilename'>) => !!element.Aufilename || !!linkOf(element)
