import { type Item0, uses } from '../../records/item0'
import { idsIn } from '../../records/links'

/** Returns the IDs of the static elements that a dynamic one reveals. They store the link, so pass all of the page. */
export const dependentsOf = (id: number, elements: readonly Pick<Item0, 'ID' | 'Static' | 'Mid'>[]) =>
  elements.filter(({ Static, Mid }) => Static === uses.static && idsIn(Mid).includes(id)).map(({ ID }) => ID)

/** Returns the link candidates: the dynamic elements for a static one, the static ones for any other. */
export function linkCandidates<E extends Pick<Item0, 'ID' | 'Static'>>(
  element: { ID0: number; Static: number },
  elements: readonly E[],
) {
  const other = element.Static === uses.static ? uses.dynamic : uses.static
  return elements.filter(({ ID, Static }) => Static === other && ID !== element.ID0)
}

/** Returns an element's label in link lists. A title of more than 30 characters is truncated. */
export const linkLabel = ({ ID, Title }: Pick<Item0, 'ID' | 'Title'>) =>
  `(${ID}) ${Title.length > 30 ? `${Title.slice(0, 29)}...` : Title}`

/** Returns an element's label with its order number, which the designer also draws beside it. */
export const orderLabel = ({ Seq, Title }: Pick<Item0, 'Seq' | 'Title'>) => `(${Seq})${Title}`
