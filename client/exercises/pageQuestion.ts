import type { Item } from '../../records/item'
import { hasPicture, hasText, type Item0 } from '../../records/item0'
import { type Lesson, lesson as newLesson } from '../../records/lesson'
import { withoutBrackets } from '../play/blank'
import { type Pane, pageSize } from '../play/geometry'
import { colsOf, gridSlots, slotValues } from '../play/gridStyles'
import { emsOf, fittedSizes, minSize } from './fittedSize'

// A question page shows its question and answers at once. At the first sizes of a new lesson they get the largest ones at which
// both fit the window. A larger size that the author chose enlarges them in proportion, and the page may scroll.

/** What the page's navigation covers, the space around each row of answers, and the height of the lowest row, in pixels. */
const [navigationHeight, rowPadding, leastAnswerHeight] = [80, 16, 64]
/** The width of a page's texts, and the space between answers and around the question, in percent of the width. */
const [textWidth, cellGap, questionPadding] = [94, 4, 4]
/** A text on a phone is at least this many pixels high. */
const leastText = 20
/** Fewer columns must enlarge the answers by this factor. */
const worthwhile = 1.1
/** A question that fits one line at this size or more is not broken. */
const leastLineSize = 7
/** In percent of the window's height: a picture box below this counts as low, and grows two thirds of the way towards it. */
const lowBox = { question: 40, answer: 30 }
/** Pictures that grew take at most this share of the height. */
const pictureShare = 0.6

interface Shape {
  width: number
  height: number
}
interface Box extends Shape {
  low: number
  rows: number
  pictures: Shape[]
}

/** Returns the heights of the boxes of question and answers, in percent of the window's height. */
function boxHeights(boxes: readonly Box[], room: number) {
  const shown = boxes.map((box) => (box.pictures.length ? box : { ...box, height: 0, low: 0 }))
  const grown = shown.map(({ height, low }) => Math.max(height, (height + 2 * low) / 3))
  const total = grown.reduce((sum, height, i) => sum + height * shown[i]!.rows, 0)
  const share = Math.min(1, (pictureShare * room) / (total || 1))
  return grown.map((height, i) => Math.max(shown[i]!.height, height * share))
}

/** Returns the sizes in which a page shows its question, and its answers in the given number of columns. */
function layoutIn(cols: number, pane: Pane, lesson: Lesson, page: Item, answers: readonly Item0[]) {
  const { width, height } = pageSize(pane, page)
  const percent = (pixels: number) => (100 * pixels) / pane.width
  const room = Math.min(height, pane.height - navigationHeight)
  const cellWidth = textWidth / cols - cellGap
  const rows = Math.ceil(answers.length / cols)

  const slots = [slotValues(lesson, page, gridSlots.question), slotValues(lesson, page, gridSlots.answer)] as const
  const questionPicture = { width: page.Picwidth1, height: page.Picheight1 }
  const answerPictures = answers
    .filter(({ Txtpic, Pictype }) => hasPicture(Txtpic) && Pictype)
    .map(({ Picwidth, Picheight }) => ({ width: Picwidth, height: Picheight }))
  const boxes: Box[] = [
    { ...slots[0], low: lowBox.question, rows: 1, pictures: hasPicture(page.Txtpic) && page.Pictype1 ? [questionPicture] : [] },
    { ...slots[1], low: lowBox.answer, rows, pictures: answerPictures },
  ]
  const given = boxHeights(boxes, (100 * room) / pane.height)
  /** A box is as wide as its widest picture, if there is room for it. */
  const widths = boxes.map(({ width, pictures }, i) => {
    const ratios = pictures.map((picture) => (picture.width && picture.height ? picture.width / picture.height : 1))
    const widest = percent((given[i]! * pane.height * Math.max(0, ...ratios)) / 100)
    return Math.max(width, Math.min(widest, i ? cellWidth : textWidth))
  })

  /** In an upright window a box is often far higher than its pictures, and gives up the empty part. */
  const heights = given.map((each, i) => {
    const ratios = boxes[i]!.pictures.map((picture) =>
      picture.width && picture.height ? picture.height / picture.width : Infinity,
    )
    const filled = (widths[i]! * pane.width * Math.max(0, ...ratios)) / pane.height
    return pane.width < pane.height ? Math.min(each, filled) : each
  })

  const forPictures = heights.reduce((sum, each, i) => sum + (each * boxes[i]!.rows * pane.height) / 100, 0)
  const forTexts = percent(room - forPictures - rows * rowPadding) - questionPadding
  const inOneLine = percent((textWidth * width) / 100) / Math.max(1, emsOf(page.Title))
  const unraised = [Math.min(slots[0].size, newLesson.Fsize3), Math.min(slots[1].size, newLesson.Fsize4)] as const
  const blocks = [
    {
      texts: hasText(page.Txtpic) ? [page.Title] : [],
      size: inOneLine < leastLineSize ? unraised[0] : Math.min(unraised[0], inOneLine),
      width: textWidth,
      lineHeight: page.Lheight,
    },
    {
      texts: answers.filter(({ Txtpic }) => hasText(Txtpic)).map(({ Title }) => withoutBrackets(Title)),
      size: unraised[1],
      width: cellWidth,
      lineHeight: rows * Math.max(1, ...answers.map(({ Lheight }) => Lheight)),
    },
  ]
  const least = Math.max(minSize, percent(leastText))
  const sizes = fittedSizes(blocks, forTexts, least)
  // Small answers still take the height of a finger, which leaves less to the question.
  const forAnswers = Math.max(sizes[1]! * blocks[1]!.lineHeight, rows * percent(leastAnswerHeight))
  sizes[0] = Math.min(sizes[0]!, fittedSizes([blocks[0]!], forTexts - forAnswers, least)[0]!)
  const [question, answer] = sizes.map((size, i) => {
    return { size: size * (slots[i]!.size / unraised[i]! || 1), width: widths[i]!, height: heights[i]! }
  })
  /** the size at which no answer is broken into lines */
  const unbrokenSize = cellWidth / Math.max(1, ...blocks[1]!.texts.map(emsOf))
  return { cols, question: question!, answer: answer!, unbrokenSize }
}

/** Returns the columns and the sizes in which a page shows its question and its answers. */
export function pageQuestionLayout(pane: Pane, lesson: Lesson, page: Item, answers: readonly Item0[]) {
  const layout = (cols: number) => layoutIn(cols, pane, lesson, page, answers)
  const cols = Math.max(1, Math.min(colsOf(lesson, page), answers.length))
  const first = layout(cols)
  // An upright window has more room below the answers than beside them. The columns that the author chose for the page stay.
  if (page.Col3 || (pane.width >= pane.height && first.answer.size <= first.unbrokenSize)) return first
  const hasTexts = answers.some(({ Txtpic }) => hasText(Txtpic))
  const sizeOf = ({ answer, unbrokenSize }: typeof first) => (hasTexts ? Math.min(answer.size, unbrokenSize) : answer.width)
  const fewer = Array.from({ length: cols - 1 }, (_, i) => layout(cols - 1 - i))
  return fewer.reduce((best, next) => (sizeOf(next) > worthwhile * sizeOf(best) ? next : best), first)
}
