import { elementsOf, type Item } from '../../records/item'
import { isPause, type Item0, type Use, uses } from '../../records/item0'

/** The layers of a page, from back to front. Answers in a grid stand in the place of the three in the middle. */
export const layers = ['backdrop', 'readAloud', 'handwriting', 'pauses', 'companions', 'rewards'] as const
export type Layer = (typeof layers)[number]

/** Each use says in which layer its elements are drawn. */
const layerByUse: Record<Use, (element: Item0) => Layer> = {
  [uses.dynamic]: (element) => (isPause(element) ? 'pauses' : 'readAloud'),
  [uses.static]: ({ Mid }) => (Mid ? 'companions' : 'backdrop'),
  [uses.star]: () => 'rewards',
  [uses.medal]: () => 'rewards',
  [uses.hand]: () => 'handwriting',
}
export const layerOf = (element: Item0) => layerByUse[element.Static](element)

/** Returns the elements of a page by their layer. */
export function layersOf(page: Item): Record<Layer, Item0[]> {
  const lists = Object.fromEntries(layers.map((layer) => [layer, [] as Item0[]])) as Record<Layer, Item0[]>
  for (const element of elementsOf(page)) lists[layerOf(element)].push(element)
  return lists
}
