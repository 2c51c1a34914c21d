import { clamp } from './clamp'
import { displays, hasPicture, type Item0, item0, uses } from './item0'
import { bySeq, seqAfter } from './order'
import { pick } from './record'
import {
  type ElementLayout,
  freeTop,
  growToFit,
  heightOfText,
  isInPlace,
  maxTextWidth,
  readableHeight,
  textWidth,
  windowHeight,
} from './boxes'

type NewElement = ElementLayout & Pick<Item0, 'Title' | 'Txtpic' | 'Static'>

/** A star stands in the upper right corner of its page and a medal in the upper left one, beside a question of any length. */
const rewardLefts: Record<number, number> = { [uses.star]: 94, [uses.medal]: 0 }
const rewardBox = { Top0: 3, Width0: 6, Height0: 6 }
/** A writing area has room for a character or two that a child writes with a finger. */
const handBox = { Left0: 30, Width0: 40, Height0: 20 }
/** The first lines of a page stand at least so far from its edge. */
const topMargin = 2
/** The effect face is tried here first, above where elements begin. */
const effectTop = 4

export type Placed = ElementLayout & Pick<Item0, 'Txtpic' | 'Pictype' | 'Static'>
/** Returns an element's height. A picture gets its own when it is chosen, and is taken to be square until then. */
const heightOf = ({ Txtpic, Pictype, Width0, Height0 }: Placed) =>
  hasPicture(Txtpic) && !Pictype && Height0 === item0.Height0 ? Width0 : Height0

/** The first text beside pictures is often their title. */
const isTitleOf = (others: readonly Placed[]) => others.length > 0 && others.every(({ Txtpic }) => Txtpic === displays.picture)

/** Returns a box that is no wider than its text, so that a title stands in the middle. It grows again with its text. */
function narrowed<E extends NewElement>(element: E): E {
  const { Title, Left0, Width0, Fsize0 } = element
  const width = Math.min(Width0, textWidth(Title, Fsize0))
  return { ...element, Left0: Left0 + (Width0 - width) / 2, Width0: width }
}

/**
 * Returns a place for texts on a page. Where a writing area is in their way, they say what to write, and stand above it. The title
 * of pictures stands where no button covers it: below them, or else above them.
 */
function topForText(top: number, height: number, others: readonly Placed[], pageHeight: number) {
  const isFree = (at: number) => at >= 0 && freeTop(at, height, others, pageHeight) === at
  const areas = others.filter(({ Static }) => Static === uses.hand)
  const aboveArea = isFree(top) ? undefined : areas.map(({ Top0 }) => Top0 - height).find(isFree)
  if (aboveArea !== undefined) return aboveArea
  return (
    (isTitleOf(others) ? freeTop(top, height, others, pageHeight, readableHeight) : undefined) ??
    freeTop(top, height, others, pageHeight)
  )
}

/** Returns where an element that follows `previous` begins: directly below it, or undefined if it has no place there. */
export function topBelow(previous: Placed, pageHeight: number) {
  const height = heightOf(previous)
  const top = Math.round(100 * (previous.Top0 + height)) / 100
  const isContent = previous.Static <= uses.static && height < pageHeight / 2
  return isContent && top + item0.Height0 <= pageHeight ? top : undefined
}

/**
 * Returns an element whose boxes hold its text. The effect face's font size is made smaller where it would break a line that the
 * display face keeps whole.
 */
function withRoom<E extends NewElement>(element: E): E {
  const { Title, Txtpic, Fsize0, Fsize1 } = element
  if (hasPicture(Txtpic)) return element
  const longest = Math.max(...Title.split('\n').map((line) => [...line].length))
  const unbroken = Math.floor((10 * maxTextWidth) / (longest + 0.5)) / 10
  const sized = { ...element, Fsize1: Math.min(Fsize1, Math.max(Fsize0, unbroken)) }
  return { ...sized, ...growToFit(Title, sized) }
}

const effectFields = ['Left1', 'Top1', 'Width1', 'Height1', 'Fsize1'] as const

/** A text whose effect face shows while it is read. */
const isLine = ({ Static, Txtpic }: Placed) => Static === uses.dynamic && !hasPicture(Txtpic)

/**
 * Returns the effect face of an element: in a free place and in one window with `block`, the top and bottom of the lines that it
 * belongs to. Without such a place, or where other lines do so, it is the display face's own, so that a line being read covers no
 * other.
 */
export function placeEffect(
  element: NewElement,
  elements: readonly Placed[],
  pageHeight: number,
  [top, bottom] = [element.Top0, element.Top0 + element.Height0],
): Partial<ElementLayout> {
  const { Left0, Top0, Width0, Height0, Fsize0 } = element
  const face = withRoom(element)
  const taken = [
    ...elements.map((other) => ({ ...other, Height0: heightOf(other) })),
    { ...element, Top0: top, Height0: bottom - top },
  ]
  const free = freeTop(top <= windowHeight ? effectTop : top, face.Height1, taken, pageHeight)
  // A block of half the page's height counts as background there.
  const isClear = free !== undefined && (free + face.Height1 <= top || bottom <= free)
  // Below lines that are in view, a player's buttons would cover it.
  const isCovered = isClear && bottom <= readableHeight && free >= readableHeight
  const isAlone = !elements.some((other) => isLine(other) && isInPlace(other))
  const isNear = isAlone && isClear && !isCovered && Math.max(bottom, free + face.Height1) - Math.min(top, free) <= windowHeight
  return isNear
    ? pick({ ...face, Top1: free }, effectFields)
    : { Left1: Left0, Top1: Top0, Width1: Width0, Height1: Height0, Fsize1: Fsize0 }
}

/**
 * Returns the boxes of a new element: large enough for its text, clear of the page's other `elements`, and a picture in view
 * without scrolling while there is room.
 */
export function placeNew(element: NewElement, elements: readonly Placed[], pageHeight: number): ElementLayout {
  const rewardLeft = rewardLefts[element.Static]
  const isReward = rewardLeft !== undefined
  if (isReward) {
    const corner = { ...element, ...rewardBox, Left0: rewardLeft }
    // A single character fits there.
    return element.Title.length > 1 ? withRoom(corner) : corner
  }
  const isHand = element.Static === uses.hand
  const isText = element.Txtpic === displays.text && !isHand
  const others = elements.map((other) => ({ ...other, Height0: heightOf(other) }))
  const sized = isHand ? { ...element, ...handBox } : withRoom(element)
  const box = isText && isTitleOf(others) ? narrowed(sized) : sized
  const height = heightOf({ ...box, Pictype: 0 })
  // An author who works further down a long page stays there.
  const bottom = box.Top0 <= windowHeight ? Math.min(windowHeight, pageHeight) : pageHeight
  // The lines of a poem stay in order, also where it reaches past the window's edge.
  const inView = isText ? undefined : freeTop(box.Top0, height, others, pageHeight, bottom)
  box.Top0 = inView ?? topForText(box.Top0, height, others, pageHeight) ?? box.Top0
  return { ...box, ...placeEffect(box, elements, pageHeight, [box.Top0, box.Top0 + height]) }
}

/**
 * Returns the layouts of lines of text that stand below one another and below the page's other `elements`, closer together if
 * the page has too little room.
 */
export function placeLines(
  lines: readonly NewElement[],
  elements: readonly Placed[],
  pageHeight: number,
): Partial<ElementLayout>[] {
  const [first] = lines
  if (!first) return []
  const Title = lines.reduce((longest, line) => (line.Title.length > longest.length ? line.Title : longest), '')
  const sized = withRoom({ ...first, Title })
  const total = Math.min(sized.Height0 * lines.length, pageHeight)
  const others = elements.map((other) => ({ ...other, Height0: heightOf(other) }))
  // Lines that are alone on their page stand so high that they are seen whole.
  const start = others.length ? first.Top0 : clamp(readableHeight - total, topMargin, first.Top0)
  const leastTotal = Math.min(sized.Fsize0 * lines.length, total)
  const top = topForText(start, total, others, pageHeight) ?? clamp(first.Top0, 0, pageHeight - leastTotal)
  const bottom = Math.min(top + total, pageHeight)
  return lines.map((_, i) => {
    const line = { ...sized, Top0: Math.round(100 * (top + (i * (bottom - top)) / lines.length)) / 100 }
    return {
      ...pick(line, ['Left0', 'Top0', 'Width0', 'Height0']),
      ...placeEffect(line, elements, pageHeight, [top, bottom]),
    }
  })
}

/** In percent of the page's width: a new picture is at most so high, and where the window has less room, at least so high. */
const pictureHeights = { max: 30, min: 16 }
const pictureMargin = 3
/** Above the first picture of a page there is room for a title. */
const titleHeight = 8

/** Returns the layout of a picture in its own shape, in the middle of the page and in view while there is room. */
export function placePicture(
  aspectRatio: number,
  elements: readonly Placed[],
  pageHeight: number,
): Pick<ElementLayout, 'Left0' | 'Top0' | 'Width0' | 'Height0' | 'Left1' | 'Top1' | 'Width1' | 'Height1'> {
  const others = elements.map((other) => ({ ...other, Height0: heightOf(other) }))
  const view = Math.min(windowHeight, pageHeight)
  const lowest = Math.max(
    titleHeight,
    ...others.filter(({ Height0 }) => Height0 < pageHeight / 2).map((other) => other.Top0 + other.Height0),
  )
  const room = view - lowest - 2 * pictureMargin
  const tallest = room < pictureHeights.min ? pictureHeights.max : Math.min(room, pictureHeights.max)
  const [Width0, Height0] = [Math.min(maxTextWidth, tallest / aspectRatio), Math.min(tallest, maxTextWidth * aspectRatio)].map(
    (side) => Math.round(100 * side) / 100,
  ) as [number, number]
  const Left0 = Math.round(50 * (100 - Width0)) / 100
  const Top0 = freeTop(lowest + pictureMargin, Height0, others, pageHeight) ?? pictureMargin
  return { Left0, Top0, Width0, Height0, Left1: Left0, Top1: Top0, Width1: Width0, Height1: Height0 }
}

/**
 * Returns the layout with which the only text of a page becomes the title of its first picture, as it would if it came later. A text
 * that the author has moved stays where it is, and so does one that has no room there.
 */
export function titleOver(
  picture: Placed,
  [text, ...others]: readonly (NewElement & Placed)[],
  pageHeight: number,
): Partial<ElementLayout> | undefined {
  if (!text || others.length || hasPicture(text.Txtpic) || text.Static > uses.static) return undefined
  const placeBeside = (pictures: Placed[]) => placeLines([{ ...text, Top0: item0.Top0 }], pictures, pageHeight)[0]!
  const isMoved = Object.entries(placeBeside([])).some(([field, value]) => text[field as keyof ElementLayout] !== value)
  const title = placeBeside([picture])
  return isMoved || title.Top0! > picture.Top0 ? undefined : title
}

/** Returns the layouts of answers that had none in their grid: the texts stand like new lines, and each picture like a new one. */
export function placeAnswers(
  answers: readonly (NewElement & Placed & Pick<Item0, 'Picwidth' | 'Picheight'>)[],
  others: readonly (Placed & Pick<Item0, 'Seq'>)[],
  pageHeight: number,
): Partial<ElementLayout>[] {
  const texts = answers.filter(({ Txtpic }) => !hasPicture(Txtpic))
  const last = others.filter(isLine).toSorted(bySeq).at(-1)
  const Top0 = (last && topBelow(last, pageHeight)) ?? item0.Top0
  const lines = placeLines(
    texts.map((text) => ({ ...text, ...(last && pick(last, ['Left0', 'Width0'])), Top0 })),
    others,
    pageHeight,
  )
  const standing = [...others, ...texts.map((text, i) => ({ ...text, ...lines[i] }))]
  return answers.map((answer) => {
    if (texts.includes(answer)) return lines[texts.indexOf(answer)]!
    const layout = placePicture(answer.Picheight / answer.Picwidth || 1, standing, pageHeight)
    standing.push({ ...answer, ...layout })
    return layout
  })
}

/** A text is made no smaller than this to fit. */
const leastSize = 2

/**
 * Returns the layout of a text that has become longer, so that it covers nothing that it didn't cover before: it gets wider where
 * the place beside it is free, or else smaller letters.
 */
export function keepClear(
  text: ElementLayout & Pick<Item0, 'Title'>,
  titleBefore: string,
  others: readonly ElementLayout[],
): Partial<ElementLayout> {
  const covered = (layout: ElementLayout, title = text.Title) => {
    const [right, bottom] = [layout.Left0 + layout.Width0, layout.Top0 + heightOfText(title, layout, 0)]
    return others.filter(
      ({ Left0, Top0, Width0, Height0 }) =>
        Left0 < right && Top0 < bottom && layout.Left0 < Left0 + Width0 && layout.Top0 < Top0 + Height0,
    )
  }
  const before = covered(text, titleBefore)
  const { Left0, Width0 } = { ...text, ...growToFit(text.Title, text) }
  for (let Fsize0 = text.Fsize0; Fsize0 >= leastSize; Fsize0 = Math.round(10 * Fsize0 - 1) / 10)
    for (const change of [{ Fsize0 }, { Fsize0, Left0, Width0 }])
      if (covered({ ...text, ...change }).every((other) => before.includes(other))) return change
  return {}
}

type Where = Pick<Item0, 'ID' | 'Left0' | 'Top0'>

/**
 * Returns the `Seq` at which an element joins those of another use, which are numbered by themselves: after the last one that
 * stands above it, or beside it on the left.
 */
export function seqAmong(element: Where, others: readonly (Where & { Seq: number })[]) {
  const isBefore = (other: Where) => (other.Top0 - element.Top0 || other.Left0 - element.Left0 || other.ID - element.ID) < 0
  return seqAfter(others.filter(isBefore).toSorted(bySeq).at(-1))
}
