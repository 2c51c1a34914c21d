import { type Item, isPlacedPage, pageTypes } from '../../records/item'
import type { Item0 } from '../../records/item0'
import { isPause } from '../elements/context'

const lists = ['itemvs', 'itemvstatics', 'itemvhands', 'itemvstars', 'itemvmedals'] as const

/** All elements of a page, whatever they are for. */
export const elementsOf = (page: Item): Item0[] => lists.flatMap((list) => page[list] ?? [])

interface Layer {
  list: (typeof lists)[number]
  holds?(element: Item0): boolean
}

/** What stands on a page, from back to front, as it plays. */
const layers: Layer[] = [
  { list: 'itemvstatics', holds: ({ Mid }) => !Mid },
  { list: 'itemvs', holds: (element) => !isPause(element) },
  { list: 'itemvhands' },
  { list: 'itemvs', holds: isPause },
  { list: 'itemvstatics', holds: ({ Mid }) => !!Mid },
  { list: 'itemvstars' },
  { list: 'itemvmedals' },
]

/** The elements that stand where they were put: on pages with a grid of answers those are not among them. */
export const placedOn = (page: Item): Item0[] =>
  layers
    .filter(({ list }) => list !== 'itemvs' || isPlacedPage(page.Type))
    .flatMap(({ list, holds = () => true }) => (page[list] ?? []).filter(holds))

/** The answers in a grid. Where they belong together the given parts come first. */
export function answersOf({ Type, itemvs = [] }: Pick<Item, 'Type' | 'itemvs'>, related = Type === pageTypes.relation): Item0[] {
  if (!related) return itemvs
  return [...itemvs.filter(({ Content }) => !Content), ...itemvs.filter(({ Content }) => Content)]
}
