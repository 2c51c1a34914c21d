import { type Item, isPlacedPage, pageTypes } from '../../records/item'
import { type Item0, uses } from '../../records/item0'
import { layerOf, layers, layersOf } from '../play/layers'

/** Returns whether an element lies in the lowest layer, behind a question's grid too. */
export const isBackdrop = (element: Item0) => layerOf(element) === layers[0]

/** Returns the freely positioned elements from back to front. Answers in a grid are not among them. */
export function placedOn(page: Item): Item0[] {
  const elements = layersOf(page)
  const isInGrid = ({ Static }: Item0) => Static === uses.dynamic && !isPlacedPage(page.Type)
  return layers.flatMap((layer) => elements[layer]).filter((element) => !isInGrid(element))
}

/** Returns the answers of a grid. In a relation question those without a blank to answer come first. */
export function answersOf({ Type, itemvs = [] }: Pick<Item, 'Type' | 'itemvs'>): Item0[] {
  if (Type !== pageTypes.relation) return itemvs
  return [...itemvs.filter(({ Content }) => !Content), ...itemvs.filter(({ Content }) => Content)]
}
