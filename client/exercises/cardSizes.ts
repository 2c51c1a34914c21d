import { clamp } from '../../records/clamp'
import type { Item } from '../../records/item'
import { displays, hasPicture, hasText, type Item0 } from '../../records/item0'
import { type Lesson, lesson as newLesson, lessonTypes } from '../../records/lesson'
import { withoutBrackets } from '../play/blank'
import { colsOf, type GridSlot, gridSlots, slotValues } from '../play/gridStyles'
import { wholePane } from '../play/pane'
import { askedBy } from './answers'
import { asShown, pictureHeight } from './cardStyles'
import { emsOf, fittedSizes, minSize } from './fittedSize'
import { isPhone, least } from './phoneLayout'

// A new lesson's font sizes suit single characters. Longer texts get the largest size at which their step fits the window.
// Where the author has chosen a larger size, the fitted one grows in proportion, and the step may scroll.
// Sizes and rooms are in percent of the window's width, before the user's zoom.

const percent = (pixels: number) => (100 * pixels) / wholePane.value.width

/** The widths that the styles leave for the text of the learn step, of a question, and of one beside a panel or a writing pad. */
const textWidth = {
  learn: () => 96 - 2 * clamp(7, percent(48), percent(96)),
  question: () => 86 - percent(64),
  beside: 28.5,
  besidePad: 25,
}
/**
 * The shares of a step's height for the text on a card of the preview, for a question above its panel, and for the loudspeaker that
 * stands for a hidden question.
 */
const heightShare = { list: 0.6, abovePanel: 0.25, loudspeaker: 0.3 }
/** A window of less than this height in pixels, under the toolbar, is a phone's on its side. It shows no caption. */
const lowPane = 450

/** Returns the height between a step's caption and its bar. */
const stepHeight = () => percent(wholePane.value.height - (wholePane.value.height < lowPane ? 112 : 160))
const gap = () => percent(wholePane.value.height < lowPane ? 16 : 28)
/** Returns the height of a card's padding and picture. On an upright screen a card without a picture is made higher. */
function heightBesideText(picture: number) {
  const { width, height } = wholePane.value
  return 2.5 + percent((picture * height) / 100 || (width < height ? 24 : 0))
}
/** Returns the width of the text on a card in a grid, without the card's padding. */
const cellWidth = (cols: number) => 97.5 / cols - 2 - 2 * Math.max(1, percent(8))

/** Returns the columns of a grid. On a phone there are half as many where a title would not fit its card. */
function columnsFor(cols: number, titles: string[]) {
  const isCramped = isPhone(wholePane.value) && titles.some((title) => emsOf(title) * percent(least.text) > cellWidth(cols))
  return isCramped && cols > 2 ? Math.ceil(cols / 2) : Math.max(1, cols)
}

interface Cards {
  records: readonly (Item | Item0)[]
  kind: GridSlot
  /** see `displays` */
  display: number
  width: number
  rows?: number
  /** The window has to hold all rows, also at a larger size that the author has chosen. */
  isWhole?: boolean
}

const titlesOf = (records: Cards['records'], display: number) =>
  hasText(display) ? records.map(({ Title }) => withoutBrackets(Title)) : []

/** Returns the font sizes at which groups of cards, with their pictures, share a height. None is below `smallest`. */
function fit(lesson: Lesson, question: Item | undefined, groups: Cards[], height: number, smallest = minSize) {
  const shown = asShown(lesson, question)
  let frames = -gap()
  const blocks = groups.map(({ records, kind, display, width, rows = 1, isWhole }) => {
    const slot = slotValues(...shown, kind)
    const pictures = records.filter(({ Pictype }) => hasPicture(display) && Pictype)
    const picture = Math.max(0, ...pictures.map((record) => pictureHeight(slot, record)))
    frames += rows * (heightBesideText(picture) + gap())
    const lineHeight = rows * Math.max(1, ...records.map(({ Lheight }) => Lheight))
    const size = isWhole ? slot.size : Math.min(slot.size, newLesson[`Fsize${kind}`])
    return { texts: titlesOf(records, display), size, width, lineHeight, enlargement: slot.size / size || 1 }
  })
  const sizes = fittedSizes(blocks, height - frames, Math.max(smallest, percent(least.text)))
  return sizes.map((size, index) => size * blocks[index]!.enlargement)
}

/** All questions are seen at once where this share of their font size is enough for that. Otherwise only each card has to fit. */
const leastShare = 0.6

/**
 * Returns the columns and the font size of the grid of all questions. One column more is used where they are seen at once only
 * with it. `under` is the height in pixels of what stands under each.
 */
export function listLayout(lesson: Lesson, { smallest, under = 0 }: { smallest?: number; under?: number } = {}) {
  const records = lesson.itemvs ?? []
  const titles = titlesOf(records, lesson.Type === lessonTypes.fillIn ? displays.text : lesson.Txtpic)
  const cols = columnsFor(asShown(lesson)[0].Col1, titles)
  const card = { records, kind: gridSlots.list, display: displays.text, width: cellWidth(cols) }
  const size = fit(lesson, undefined, [card], heightShare.list * stepHeight(), smallest)[0]!
  /** Returns the font size at which all are seen at once in so many columns. */
  function wholeSizeIn(used: number, shown = lesson) {
    const rows = Math.ceil(records.length / used)
    const whole = { ...card, display: lesson.Txtpic, width: cellWidth(used), rows, isWhole: true }
    return fit(shown, undefined, [whole], stepHeight() - rows * percent(under), 0)[0]!
  }
  // On an upright phone a few words use the height: half as many columns have larger letters.
  const half = Math.ceil(cols / 2)
  if (isPhone(wholePane.value) && half > 1 && !hasPicture(lesson.Txtpic)) {
    const largerSize = wholeSizeIn(half, { ...lesson, Fsize1: (lesson.Fsize1 * cols) / half })
    if (largerSize > size) return { cols: half, size: largerSize }
  }
  for (const used of [cols, cols + 1]) {
    const wholeSize = wholeSizeIn(used)
    if (wholeSize >= leastShare * size) return { cols: used, size: Math.min(size, wholeSize) }
  }
  return { cols, size }
}

export function learnSize(lesson: Lesson, question: Item) {
  const card = { records: [question], kind: gridSlots.learn, display: lesson.Txtpic, width: textWidth.learn(), isWhole: true }
  return fit(lesson, undefined, [card], stepHeight() - percent(72))[0]!
}

/** Pictures keep their height, so texts make room for them in a low window. */
const leastWithAnswers = 3

/** Returns the side of the loudspeaker that stands for a hidden question. */
export const loudspeakerSize = (lesson: Lesson, question: Item) =>
  Math.max(percent(64), Math.min(0.8 * (question.Col3 ? question : lesson).Fsize3, heightShare.loudspeaker * stepHeight()))

/** Returns the font sizes of a question and of its answers, and the answers' columns. A hidden question is only heard. */
export function answeringLayout(lesson: Lesson, question: Item, isHidden = false) {
  const records = question.itemvs ?? []
  const [shownLesson, shownQuestion] = asShown(lesson, question)
  const cols = columnsFor(colsOf(shownLesson, shownQuestion!), titlesOf(records, lesson.Txtpic0))
  const asked = { records: [question], kind: gridSlots.question, display: askedBy(lesson, question), width: textWidth.question() }
  const rows = Math.ceil(records.length / cols)
  const answers = { records, kind: gridSlots.answer, display: lesson.Txtpic0, width: cellWidth(cols), rows }
  const height = stepHeight() - (isHidden ? loudspeakerSize(lesson, question) + gap() : 0)
  const sizes = fit(lesson, question, isHidden ? [answers] : [asked, answers], height, leastWithAnswers)
  return { cols, questionSize: sizes[0]!, answerSize: sizes.at(-1)! }
}

/** Returns the font size of a question that stands beside or above the panel for speaking or writing. */
export function sizeAtPanel(lesson: Lesson, question: Item, display: number, isWritten: boolean) {
  const isBeside = wholePane.value.width > wholePane.value.height
  const card = {
    records: [question],
    kind: gridSlots.question,
    display,
    width: isBeside ? textWidth[isWritten ? 'besidePad' : 'beside'] : textWidth.question(),
  }
  return fit(lesson, question, [card], stepHeight() * (isBeside ? 1 : heightShare.abovePanel))[0]!
}
