import { elementsOf, type GridPage, gridPages, isPlacedPage, isReadingPage, item, type Item } from '../../../records/item'
import { answerKinds, item0, type Item0 } from '../../../records/item0'
import { mediaKinds } from '../../../records/media'
import { bySeq } from '../../../records/order'
import { choicesIn } from '../../play/blank'
import { isNext } from '../../play/ordering'

/** Returns whether the element asks for an answer on a keyboard. */
export const asksAnswer = (element: Pick<Item0, 'Content'>) => !!element.Content

/** The `Correct` of an element while its keyboard is open. It is never stored. */
export const beingAnswered = 3
export const isBeingAnswered = (element?: Pick<Item0, 'Correct'>) => element?.Correct === beingAnswered

/** Returns whether autoplay may go past the element: it is right, or it is a wrong choice, which has no keyboard. */
export const isSettled = (element: Item0) =>
  element.Correct === answerKinds.right || (element.Correct === answerKinds.wrong && !asksAnswer(element))

const isRightAnswer = ({ Correct }: Item0) => Correct === answerKinds.right
const answersInGrid: Record<GridPage, (items: readonly Item0[]) => Item0[]> = {
  [gridPages.choice]: (items) => items.filter(isRightAnswer),
  [gridPages.ordering]: (items) => items.filter(isRightAnswer).toSorted(bySeq),
  [gridPages.relation]: (items) => items.filter(asksAnswer),
}

/** Returns the page's right answers, in the order in which they must be found if there is one. */
export function getCorrectItem(page: Item): Item0[] {
  const items = page.itemvs ?? []
  const inGrid = answersInGrid[page.Type as GridPage]
  if (inGrid) return inGrid(items)
  const answers = items.filter((element) => asksAnswer(element) || isRightAnswer(element))
  return Number(page.Ano) === 1 ? answers.toSorted(bySeq) : answers
}

/** Returns whether an answer counts now. Where the order matters, only the first remaining one does, or one equal to it. */
export function getCorrectAno(remaining: readonly Item0[], page: Item, element: Item0) {
  if (Number(page.Ano) !== 1 || !isPlacedPage(page.Type) || !remaining.some(({ ID }) => ID === element.ID)) return true
  return remaining[0]!.Content === element.Content && isNext(remaining, element)
}

/** Returns the elements that autoplay takes in turn, without pause marks that are off or hidden. */
export const readable = (elements: readonly Item0[], pausesShown: boolean) =>
  elements.filter(({ Correct }) => Correct !== answerKinds.pauseOff && (pausesShown || Correct !== answerKinds.pauseOn))

/** Elements that are answered by copying from one another need no keyboard. */
export const matchesByClick = (page: Item, { Piclink, Txtlink }: Item0) =>
  isReadingPage(page.Type) ? Piclink === 3 || Txtlink === 3 : [Piclink, Txtlink].some((action) => action >= 1 && action <= 4)

/** Returns the page's choices if the element's answer is among them. They are stored as a comma list. */
export function choicesFor(page: Item, element: Item0): string[] {
  const choices = choicesIn(page.Content)
  return choices.includes(element.Content.trim()) ? choices : []
}

/** Returns whether autoplay has nothing to say, show or ask on a page, and its author has set no time for it either. */
export function isMute(page: Item) {
  const elements = page.itemvs ?? []
  const speaks = [page, ...elements].some(({ Aufilename }) => Aufilename)
  const shows = [page, ...elementsOf(page)].some((each) => [each.Pictype, each.Pictype1].includes(mediaKinds.video))
  const isTimed =
    page.Staytime !== item.Staytime ||
    page.Staytime1 !== item.Staytime1 ||
    elements.some(({ Staytime }) => Staytime !== item0.Staytime)
  return !speaks && !shows && !isTimed && !getCorrectItem(page).length
}
