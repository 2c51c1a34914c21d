import { type Item, isPlacedPage } from '../../records/item'
import { type Item0, uses } from '../../records/item0'
import { layerOf, layers, layersOf } from '../play/layers'
import { taskOn } from '../play/pageKinds'

/** Returns whether an element lies in the lowest layer, behind a question's grid too. */
export const isBackdrop = (element: Item0) => layerOf(element) === layers[0]

/** Returns the freely positioned elements from back to front. Answers in a grid are not among them. */
export function placedOn(page: Item): Item0[] {
  const elements = layersOf(page)
  const isInGrid = ({ Static }: Item0) => Static === uses.dynamic && !isPlacedPage(page.Type)
  return layers.flatMap((layer) => elements[layer]).filter((element) => !isInGrid(element))
}

/** Returns the answers of a grid. Those that are only heard come first. */
export function answersOf(page: Item): Item0[] {
  const isHeard = (answer: Item0) => taskOn(page, answer) === 'hear'
  const answers = page.itemvs ?? []
  return [...answers.filter(isHeard), ...answers.filter((answer) => !isHeard(answer))]
}
