import type { Item } from '../../../records/item'
import { isPlacedPage, pageTypes } from '../../../records/item'
import type { Item0 } from '../../../records/item0'

/** An element whose answer is typed or chosen. */
export const asksAnswer = (element: Pick<Item0, 'Content'>) => !!element.Content
/** Reading stops here: 4 on, 5 off. */
export const isPause = (element: Pick<Item0, 'Correct'>) => element.Correct === 4 || element.Correct === 5

/** Nothing more is to be asked here: a right answer stays, and choices are made by tapping them. */
export const isSettled = (element: Item0) => element.Correct === 1 || (element.Correct === 0 && !asksAnswer(element))

const bySeq = (a: Item0, b: Item0) => a.Seq - b.Seq

/** The page's right answers, in the order in which they must be found where there is one. */
export function getCorrectItem(page: Item): Item0[] {
  const items = page.itemvs ?? []
  switch (page.Type) {
    case pageTypes.choice:
      return items.filter((element) => element.Correct === 1)
    case pageTypes.ordering:
      return items.filter((element) => element.Correct === 1).toSorted(bySeq)
    case pageTypes.relation:
      return items.filter(asksAnswer)
    default: {
      const answers = items.filter((element) => asksAnswer(element) || element.Correct === 1)
      return Number(page.Ano) === 1 ? answers.toSorted(bySeq) : answers
    }
  }
}

/** Whether an answer counts now: where the order matters, of those not yet found only the first does. */
export const getCorrectAno = (left: readonly Item0[], page: Item, element: Item0) =>
  Number(page.Ano) !== 1 || !isPlacedPage(page.Type) || left.findIndex(({ ID }) => ID === element.ID) <= 0

/** What auto-play takes in turn. Pause marks that are off, or not shown, are passed over. */
export const readable = (elements: readonly Item0[], pausesShown: boolean) =>
  elements.filter(({ Correct }) => Correct !== 5 && (pausesShown || Correct !== 4))

/** Elements that are answered by copying from one another need no keyboard. */
export const matchesByClick = (page: Item, { Piclink, Txtlink }: Item0) =>
  page.Type === pageTypes.reading
    ? Piclink === 3 || Txtlink === 3
    : [Piclink, Txtlink].some((action) => action >= 1 && action <= 4)

/** The choices that a page offers for its answers: a comma list, with or without outer commas. */
export function choicesFor(page: Item, element: Item0): string[] {
  const choices = page.Content.replace(/^,|,$/g, '').split(',')
  return page.Content && choices.includes(element.Content) ? choices : []
}
