import { displays, type Item0, item0, uses } from '../../records/item0'
import { type ElementLayout, freeTop, growToFit, maxTextWidth, windowHeight } from './boxes'

type NewElement = ElementLayout & Pick<Item0, 'Title' | 'Txtpic' | 'Static'>

/** A star stands in the upper right corner of its page and a medal in the upper left one, beside a question of any length. */
const rewardLefts: Record<number, number> = { [uses.star]: 94, [uses.medal]: 0 }
const rewardBox = { Top0: 3, Width0: 6, Height0: 6 }
/** The effect face is tried here first, above where elements begin. */
const effectTop = 4

type Placed = ElementLayout & Pick<Item0, 'Txtpic' | 'Pictype'>
/** Returns an element's height. A picture gets its own when it is chosen, and is taken to be square until then. */
const heightOf = ({ Txtpic, Pictype, Width0, Height0 }: Placed) =>
  Txtpic !== displays.text && !Pictype && Height0 === item0.Height0 ? Width0 : Height0

/** Returns where an element that follows `previous` begins: directly below it, or undefined if it has no place there. */
export function topBelow(previous: Placed & Pick<Item0, 'Static'>, pageHeight: number) {
  const height = heightOf(previous)
  const top = Math.round(100 * (previous.Top0 + height)) / 100
  const isContent = previous.Static <= uses.static && height < pageHeight / 2
  return isContent && top + item0.Height0 <= pageHeight ? top : undefined
}

/** Returns the effect face's font size, made smaller where it would break a line that the display face keeps whole. */
function effectSize({ Title, Fsize0, Fsize1 }: NewElement) {
  const longest = Math.max(...Title.split('\n').map((line) => [...line].length))
  return Math.min(Fsize1, Math.max(Fsize0, Math.floor((10 * maxTextWidth) / (longest + 0.5)) / 10))
}

/**
 * Returns the boxes of a new element: large enough for its text, clear of the page's other `elements`, and a picture in view
 * without scrolling while there is room. The effect box keeps clear of them too; where it can't, it is centred on the element.
 */
export function placeNew(element: NewElement, elements: readonly Placed[], pageHeight: number): ElementLayout {
  const rewardLeft = rewardLefts[element.Static]
  const isReward = rewardLeft !== undefined
  const box = isReward ? { ...element, ...rewardBox, Left0: rewardLeft } : { ...element }
  // A single character fits the corner.
  if (element.Txtpic === displays.text && !(isReward && element.Title.length <= 1)) {
    box.Fsize1 = effectSize(element)
    Object.assign(box, growToFit(element.Title, box))
  }
  if (isReward) return box

  const others = elements.map((other) => ({ ...other, Height0: heightOf(other) }))
  const height = heightOf({ ...box, Pictype: 0 })
  // An author who works further down a long page stays there.
  const isInView = box.Top0 <= windowHeight
  const bottom = isInView ? Math.min(windowHeight, pageHeight) : pageHeight
  // The lines of a poem stay in order, also where it reaches past the window's edge.
  const lowest = element.Txtpic === displays.text ? pageHeight : bottom
  box.Top0 = freeTop(box.Top0, height, others, pageHeight, lowest) ?? freeTop(box.Top0, height, others, pageHeight) ?? box.Top0
  const taken = [...others, { ...box, Height0: height }]
  box.Top1 =
    freeTop(isInView ? effectTop : box.Top0, box.Height1, taken, pageHeight, bottom) ??
    Math.max(0, box.Top0 - (box.Height1 - box.Height0) / 2)
  return box
}
