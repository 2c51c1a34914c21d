import { displays, type Item0, item0, uses } from '../../records/item0'
import { type ElementLayout, freeTop, growToFit, maxTextWidth, windowHeight } from './boxes'

type NewElement = ElementLayout & Pick<Item0, 'Title' | 'Txtpic' | 'Static'>

/** A star stands in the upper right corner of its page and a medal in the upper left one. */
const rewardLefts: Record<number, number> = { [uses.star]: 88, [uses.medal]: 2 }
/** The effect face is tried here first, above where elements begin. */
const effectTop = 4

/** Returns the effect face's font size, made smaller where it would break a line that the display face keeps whole. */
function effectSize({ Title, Fsize0, Fsize1 }: NewElement) {
  const longest = Math.max(...Title.split('\n').map((line) => [...line].length))
  return Math.min(Fsize1, Math.max(Fsize0, Math.floor((10 * maxTextWidth) / (longest + 0.5)) / 10))
}

/**
 * Returns the boxes of a new element: large enough for its text, clear of the `others`, and in view without scrolling while
 * there is room. The effect box keeps clear of them too; where it can't, it is centred on the element.
 */
export function placeNew(element: NewElement, others: readonly ElementLayout[], pageHeight: number): ElementLayout {
  const rewardLeft = rewardLefts[element.Static]
  const start = rewardLeft ? { ...element, Left0: rewardLeft, Top0: 2, Width0: 10, Height0: 10 } : element
  const box = { ...start }
  if (element.Txtpic === displays.text) {
    box.Fsize1 = effectSize(element)
    Object.assign(box, growToFit(element.Title, box))
  }
  if (rewardLeft) return box

  // A picture will get its height when it is chosen, and is taken to be square until then.
  const height = element.Txtpic !== displays.text && box.Height0 === item0.Height0 ? box.Width0 : box.Height0
  // An author who works further down a long page stays there.
  const isInView = box.Top0 <= windowHeight
  const bottom = isInView ? Math.min(windowHeight, pageHeight) : pageHeight
  box.Top0 = freeTop(box.Top0, height, others, pageHeight, bottom) ?? freeTop(box.Top0, height, others, pageHeight) ?? box.Top0
  const taken = [...others, { ...box, Height0: height }]
  box.Top1 =
    freeTop(isInView ? effectTop : box.Top0, box.Height1, taken, pageHeight, bottom) ??
    Math.max(0, box.Top0 - (box.Height1 - box.Height0) / 2)
  return box
}
