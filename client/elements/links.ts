import { type Item0, uses } from '../../records/item0'

/** IDs in a comma list. */
export const idsIn = (list: string) => list.split(',').map(Number).filter(Boolean)

/** The static elements that a dynamic one makes appear. They keep the link, so all elements of the page must be known. */
export const dependentsOf = (id: number, elements: readonly Pick<Item0, 'ID' | 'Static' | 'Mid'>[]) =>
  elements.filter(({ Static, Mid }) => Static === uses.static && idsIn(Mid).includes(id)).map(({ ID }) => ID)

/** What an element can be linked with: a static one with the dynamic ones, any other with the static ones. */
export function linkable<E extends Pick<Item0, 'ID' | 'Static'>>(
  element: { ID0: number; Static: number },
  elements: readonly E[],
) {
  const other = element.Static === uses.static ? uses.dynamic : uses.static
  return elements.filter(({ ID, Static }) => Static === other && ID !== element.ID0)
}

/** How links name an element; a title of more than 30 characters is cut. */
export const nameOf = ({ ID, Title }: Pick<Item0, 'ID' | 'Title'>) =>
  `(${ID}) ${Title.length > 30 ? `${Title.slice(0, 29)}...` : Title}`

/** How an element is found on its page, where its number is drawn beside it. */
export const numbered = ({ Seq, Title }: Pick<Item0, 'Seq' | 'Title'>) => `(${Seq})${Title}`
