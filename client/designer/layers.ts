import { type Item, isPlacedPage, pageTypes } from '../../records/item'
import { isPause, type Item0, uses } from '../../records/item0'

const lists = ['itemvs', 'itemvstatics', 'itemvhands', 'itemvstars', 'itemvmedals'] as const

/** Returns all elements of a page, of every use. */
export const elementsOf = (page: Item): Item0[] => lists.flatMap((list) => page[list] ?? [])

interface Layer {
  list: (typeof lists)[number]
  includes?(element: Item0): boolean
}

/** Returns whether an element lies in the lowest layer, behind a question's grid too. */
export const isBackdrop = ({ Static, Mid }: Item0) => Static === uses.static && !Mid

/** The layers of a page from back to front, in the order in which the reader draws them. */
const layers: Layer[] = [
  { list: 'itemvstatics', includes: isBackdrop },
  { list: 'itemvs', includes: (element) => !isPause(element) },
  { list: 'itemvhands' },
  { list: 'itemvs', includes: isPause },
  { list: 'itemvstatics', includes: ({ Mid }) => !!Mid },
  { list: 'itemvstars' },
  { list: 'itemvmedals' },
]

/** Returns the freely positioned elements from back to front. Answers in a grid are not among them. */
export const placedOn = (page: Item): Item0[] =>
  layers
    .filter(({ list }) => list !== 'itemvs' || isPlacedPage(page.Type))
    .flatMap(({ list, includes = () => true }) => (page[list] ?? []).filter(includes))

/** Returns the answers of a grid. In a relation question those without a blank to answer come first. */
export function answersOf({ Type, itemvs = [] }: Pick<Item, 'Type' | 'itemvs'>, related = Type === pageTypes.relation): Item0[] {
  if (!related) return itemvs
  return [...itemvs.filter(({ Content }) => !Content), ...itemvs.filter(({ Content }) => Content)]
}
