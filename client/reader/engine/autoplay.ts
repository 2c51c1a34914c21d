import { elementsOf, item, type Item } from '../../../records/item'
import { answerKinds, item0, type Item0 } from '../../../records/item0'
import { mediaKinds } from '../../../records/media'
import { getCorrectItem } from '../../play/pageKinds'

/** Returns the elements that autoplay takes in turn, without pause marks that are off or hidden. */
export const readable = (elements: readonly Item0[], pausesShown: boolean) =>
  elements.filter(({ Correct }) => Correct !== answerKinds.pauseOff && (pausesShown || Correct !== answerKinds.pauseOn))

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
