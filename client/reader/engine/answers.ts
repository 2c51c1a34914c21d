import { elementsOf, item, type Item } from '../../../records/item'
import { answerKinds, item0, type Item0 } from '../../../records/item0'
import { mediaKinds } from '../../../records/media'
import { choicesIn } from '../../play/blank'
import { isNext } from '../../play/ordering'
import { getCorrectItem, isInOrder } from '../../play/pageKinds'

export { getCorrectItem }

/** The `Correct` of an element while its keyboard is open. It is never stored. */
export const beingAnswered = 3
export const isBeingAnswered = (element?: Pick<Item0, 'Correct'>) => element?.Correct === beingAnswered

/** Returns whether an element was chosen among others, and is not just heard. */
export const isChoice = ({ Correct }: Item0) => Correct === answerKinds.right || Correct === answerKinds.wrong

/** Returns whether an answer counts now. Where the order matters, only the first remaining one does, or one equal to it. */
export function getCorrectAno(remaining: readonly Item0[], page: Item, element: Item0) {
  if (!isInOrder(page) || !remaining.some(({ ID }) => ID === element.ID)) return true
  return remaining[0]!.Content === element.Content && isNext(remaining, element)
}

/** Returns the elements that autoplay takes in turn, without pause marks that are off or hidden. */
export const readable = (elements: readonly Item0[], pausesShown: boolean) =>
  elements.filter(({ Correct }) => Correct !== answerKinds.pauseOff && (pausesShown || Correct !== answerKinds.pauseOn))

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
