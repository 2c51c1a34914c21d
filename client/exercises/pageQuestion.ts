import { clamp } from '../../records/clamp'
import type { Item } from '../../records/item'
import { hasPicture, hasText, type Item0 } from '../../records/item0'
import { type Lesson, lesson as newLesson } from '../../records/lesson'
import { withoutBrackets } from '../play/blank'
import { type Pane, pageSize } from '../play/geometry'
import { colsOf, type GridSizes, gridSlots, isDesigned, slotValues } from '../play/gridStyles'
import { isLow, navigationHeight } from '../play/sheet'
import { emsOf, fittedSizes, minSize, rowsOfText } from './fittedSize'

// A question page shows its question and answers at once. At the first sizes of a new lesson they get the largest ones at which
// both fit the window. A larger size that the author chose enlarges them in proportion, and the page may scroll.
// Sizes are in percent of the window's width, and those of picture boxes in percent of its height too.

/** The space around each row of answers, and the height of the lowest row, in pixels. */
const [rowPadding, leastAnswerHeight] = [16, 64]
/** The width of a page's texts, and the space between answers and around the question, in percent of the width. */
const [textWidth, cellGap, questionPadding] = [94, 4, 4]
/** A text on a phone is at least this many pixels high. */
const leastText = 20
/** A question that fits one line at this size or more is not broken. */
const leastLineSize = 7
/** In percent of the window's height: a picture box below this counts as low, and grows two thirds of the way towards it. */
const lowBox = { question: 40, answer: 30 }
/** Pictures are made smaller by at most this factor. */
const leastSqueeze = 0.7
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
interface QuestionLayout {
  cols: number
  question: GridSizes
  answer: GridSizes
  /** the font size at which no answer is broken into lines */
  unbrokenSize: number
  /** how large the answers look */
  seen: number
}

/** Returns the pictures of a page's question, and those of its answers. */
function picturesOn(page: Item, answers: readonly Item0[]): [Shape[], Shape[]] {
  const isShown = hasPicture(page.Txtpic) && page.Pictype1
  return [
    isShown ? [{ width: page.Picwidth1, height: page.Picheight1 }] : [],
    answers
      .filter(({ Txtpic, Pictype }) => hasPicture(Txtpic) && Pictype)
      .map(({ Picwidth, Picheight }) => ({ width: Picwidth, height: Picheight })),
  ]
}
const titlesOf = (answers: readonly Item0[]) =>
  answers.filter(({ Txtpic }) => hasText(Txtpic)).map(({ Title }) => withoutBrackets(Title))
/** A picture of unknown size counts as square. */
const ratioOf = ({ width, height }: Shape) => (width && height ? width / height : 1)

/** Returns the heights of the boxes of question and answers, in percent of the window's height. */
function boxHeights(boxes: readonly Box[], room: number) {
  const shown = boxes.map((box) => (box.pictures.length ? box : { ...box, height: 0, low: 0 }))
  const grown = shown.map(({ height, low }) => Math.max(height, (height + 2 * low) / 3))
  const total = grown.reduce((sum, height, i) => sum + height * shown[i]!.rows, 0)
  const share = Math.min(1, (pictureShare * room) / (total || 1))
  return grown.map((height, i) => Math.max(shown[i]!.height, height * share))
}

/** Returns the layout in the sizes that the author has chosen. */
function ownLayout(cols: number, pane: Pane, page: Item, answers: readonly Item0[], lesson: Lesson): QuestionLayout {
  const { width, height } = pageSize(pane, page)
  const percent = (pixels: number) => (100 * pixels) / pane.width
  const room = Math.min(height, pane.height - navigationHeight(pane))
  const cellWidth = textWidth / cols - cellGap
  const rows = Math.ceil(answers.length / cols)

  const slots = [slotValues(lesson, page, gridSlots.question), slotValues(lesson, page, gridSlots.answer)] as const
  const [questionPictures, answerPictures] = picturesOn(page, answers)
  const boxes: Box[] = [
    { ...slots[0], low: lowBox.question, rows: 1, pictures: questionPictures },
    { ...slots[1], low: lowBox.answer, rows, pictures: answerPictures },
  ]
  const given = boxHeights(boxes, (100 * room) / pane.height)
  /** A box is as wide as its widest picture, if there is room for it. */
  const widths = boxes.map(({ width, pictures }, i) => {
    const widest = percent((given[i]! * pane.height * Math.max(0, ...pictures.map(ratioOf))) / 100)
    return Math.max(width, Math.min(widest, i ? cellWidth : textWidth))
  })

  /** In an upright window a box is often far higher than its pictures, and gives up the empty part. */
  const heights = given.map((each, i) => {
    const ratios = boxes[i]!.pictures.map((picture) => (picture.width && picture.height ? 1 / ratioOf(picture) : Infinity))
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
      texts: titlesOf(answers),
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
  // On a phone on its side the texts can't be smaller, so the pictures are.
  const left = percent(room - rows * rowPadding) - questionPadding - sizes[0]! * blocks[0]!.lineHeight - forAnswers
  const squeeze = isLow(pane) ? clamp(left / (percent(forPictures) || 1), leastSqueeze, 1) : 1
  const [question, answer] = sizes.map((size, i) => {
    return { size: size * (slots[i]!.size / unraised[i]! || 1), width: widths[i]!, height: squeeze * heights[i]! }
  })
  const { texts } = blocks[1]!
  const unbrokenSize = cellWidth / Math.max(1, ...texts.map(emsOf))
  const seen = texts.length ? Math.min(answer!.size, unbrokenSize) : answer!.width
  return { cols, question: question!, answer: answer!, unbrokenSize, seen }
}

/** The largest font sizes on a page with cards: of its question, of an answer, and of one that has a picture below it. */
const largest = { question: 8, answer: 10, caption: 6 }
/** An upright window has more room below. */
const largestUpright = { question: 10, answer: 16, caption: 6.5 }
/** A question takes this share of a line. */
const lineShare = 0.9
/** On a phone a question is rather broken into lines than smaller, in pixels. */
const leastQuestion = 36
/** A picture below its word is at least so high, in pixels. */
const leastPicture = 64
/** In pixels: the space between cards, and what a card has around its text and picture. */
const [cardGap, cardPadding] = [16, 24]
/** The shares of the height for a question's picture, and for the texts where answers have pictures. */
const shareOf = { questionPicture: 0.36, textsBesidePictures: 0.5 }
/** How high a card without a picture is at most, compared with its text and with its width. */
const highest = { ofText: 2.6, ofWidth: 0.75 }
/**
 * What other columns are preferred to: empty places in the last row look as if something were missing, the more the worse, and a card
 * may be out of sight.
 */
const flaws = { empty: 0.4, tooHigh: 0.5 }

/** Returns the layout on cards, which fill the window. */
function cardLayout(cols: number, pane: Pane, page: Item, answers: readonly Item0[]): QuestionLayout {
  const percent = (pixels: number) => (100 * pixels) / pane.width
  const ofHeight = (size: number) => (size * pane.width) / pane.height
  const rows = Math.max(1, Math.ceil(answers.length / cols))
  // A page without a background grows with its cards.
  const windowRoom = pane.height - navigationHeight(pane)
  const room =
    percent((page.Pictype ? Math.min(pageSize(pane, page).height, windowRoom) : windowRoom) - cardGap) - questionPadding
  const width = (textWidth * (pane.width - pane.scrollWidth)) / pane.width
  const inner = (width - (cols - 1) * percent(cardGap)) / cols - percent(cardPadding)
  const [[questionPicture], pictures] = picturesOn(page, answers)
  const [title, titles] = [hasText(page.Txtpic) ? [page.Title] : [], titlesOf(answers)]
  const sizes = pane.width < pane.height ? largestUpright : largest
  const lineHeight = Math.max(1, ...answers.map(({ Lheight }) => Lheight))

  // In a low window all answers in sight are worth more than large letters, and beside pictures the pictures are.
  const least = Math.max(pictures.length || isLow(pane) ? 0 : minSize, percent(leastText))
  const inOneLine = (lineShare * width) / Math.max(1, ...title.map(emsOf))
  const wanted = Math.max(percent(leastQuestion), Math.min(sizes.question, inOneLine))
  const questionHeight = questionPicture ? Math.min(shareOf.questionPicture * room, width / ratioOf(questionPicture)) : 0
  const forRows = room - questionHeight - rows * percent(cardGap + cardPadding)
  const [fitted, answerSize] = fittedSizes(
    [
      { texts: title, size: wanted, width, lineHeight: page.Lheight },
      {
        texts: titles,
        size: pictures.length ? sizes.caption : sizes.answer,
        width: 0.94 * inner,
        lineHeight: rows * lineHeight,
      },
    ],
    pictures.length ? shareOf.textsBesidePictures * forRows : forRows,
    least,
  ) as [number, number]
  // A question that fits one line is never smaller than its answers.
  const questionSize = Math.max(fitted, Math.min(answerSize, wanted, inOneLine))

  const heightOf = (texts: string[], size: number, width: number) =>
    size * Math.max(0, ...texts.map((text) => rowsOfText(text, width / size)))
  const asked = heightOf(title, questionSize, width) * page.Lheight + questionHeight
  const text = heightOf(titles, answerSize, inner) * lineHeight
  /** the height that each card could have */
  const free = (room - asked) / rows - percent(cardGap)
  const widest = Math.max(0, ...pictures.map(ratioOf))
  const picture = pictures.length
    ? Math.max(percent(leastPicture), Math.min(free - text - percent(cardPadding), inner / widest))
    : 0
  const higher = pictures.length ? 0 : Math.min(free, highest.ofText * text, highest.ofWidth * inner)
  const card = Math.max(text + picture + percent(cardPadding), percent(leastAnswerHeight), higher)
  const unbrokenSize = inner / Math.max(1, ...titles.map(emsOf))
  const emptyPlaces = (rows * cols - answers.length) / cols
  const flaw =
    (1 - flaws.empty * emptyPlaces) * (card > free + percent(cardGap) / rows ? (flaws.tooHigh * Math.max(0, free)) / card : 1)
  return {
    cols,
    question: {
      size: questionSize,
      width: questionPicture ? questionHeight * ratioOf(questionPicture) : 0,
      height: ofHeight(questionHeight),
      // It stands in the middle of what is left above the cards.
      least: asked + (rows * Math.max(0, free - card)) / 2,
    },
    answer: { size: answerSize, width: Math.min(inner, picture * widest), height: ofHeight(picture), least: card },
    unbrokenSize,
    seen: flaw * (picture || Math.min(answerSize, unbrokenSize)),
  }
}

/** Other columns must enlarge the answers by this factor. */
const worthwhile = 1.1
/** So many cards may stand beside each other. */
const mostCards = 6

/** Returns the columns and the sizes in which a page shows its question and its answers. */
export function pageQuestionLayout(pane: Pane, lesson: Lesson, page: Item, answers: readonly Item0[]): QuestionLayout {
  const isOwn = isDesigned(lesson, page)
  const layout = (cols: number) => (isOwn ? ownLayout : cardLayout)(cols, pane, page, answers, lesson)
  const cols = Math.max(1, Math.min(colsOf(lesson, page), answers.length))
  const first = layout(cols)
  /** The author has chosen neither sizes nor columns, so that there may be more columns too. */
  const isFree = !isOwn && lesson.Col2 === newLesson.Col2
  const isFull = !isFree || answers.length % cols === 0
  // An upright window has more room below the answers than beside them. The columns that the author chose for the page stay.
  if (page.Col3 || (pane.width >= pane.height && isFull && first.answer.size <= first.unbrokenSize)) return first
  const most = isFree ? Math.min(answers.length, mostCards) : cols
  const others = Array.from({ length: most }, (_, i) => layout(most - i))
  return others.reduce((best, next) => (next.seen > worthwhile * best.seen ? next : best), first)
}
