import { hasPicture, hasText } from '../../records/item0'
import type { Lesson } from '../../records/lesson'

// A lesson's sizes are percentages of the window, chosen on a wide screen. On an upright phone they are too small for a child.

interface Size {
  width: number
  height: number
}
type AnswerLayout = Pick<Lesson, 'Fsize3' | 'Fsize4' | 'Psizew4' | 'Psizeh4'>

/** In pixels: the widest window that counts as a phone's, and the least sizes on it. */
const maxPhoneWidth = 600
export const least = { text: 28, popupTitle: 40, popupNote: 20, picture: 120, popupPicture: 240 }

export const isPhone = (pane: Size) => pane.width <= maxPhoneWidth

const percent = (pixels: number, pane: Size) => (100 * pixels) / pane.width
const atLeast = (size: number, pixels: number, pane: Size) => Math.max(size, percent(pixels, pane))

/** Returns a picture box of another width. A low box grows with it, until it is square. */
function widened(box: Size, width: number, pane: Size): Size {
  const height = Math.min((box.height * width) / (box.width || 1), (width * pane.width) / pane.height)
  return { width, height: Math.max(box.height, height) }
}

/** Returns a grid's columns and picture box. Where its texts or pictures are too small, half as many columns share the width. */
function gridLayout(cols: number, textSize: number, box: Size, display: number, pane: Size) {
  const isCramped =
    (hasText(display) && textSize < percent(least.text, pane)) ||
    (hasPicture(display) && box.width < percent(least.picture, pane))
  if (!isCramped || cols < 2) return { cols, ...box }
  const fewer = Math.ceil(cols / 2)
  return { cols: fewer, ...widened(box, (box.width * cols) / fewer, pane) }
}

function answerLayout({ Fsize3, Fsize4, Psizew4, Psizeh4 }: AnswerLayout, columns: number, display: number, pane: Size) {
  const { cols, width, height } = gridLayout(columns, Fsize4, { width: Psizew4, height: Psizeh4 }, display, pane)
  const texts = { Fsize3: atLeast(Fsize3, least.text, pane), Fsize4: atLeast(Fsize4, least.text, pane) }
  return { cols, sizes: { ...texts, Psizew4: width, Psizeh4: height } }
}

/** Returns the lesson with the sizes and columns that it has in a pane. They differ from its own only on a phone. */
export function lessonIn(pane: Size, lesson: Lesson): Lesson {
  if (!isPhone(pane)) return lesson
  const list = gridLayout(lesson.Col1, lesson.Fsize1, { width: lesson.Psizew1, height: lesson.Psizeh1 }, lesson.Txtpic, pane)
  const answers = answerLayout(lesson, lesson.Col2, lesson.Txtpic0, pane)
  const { Psizew5, Psizeh5 } = lesson
  const popup = widened({ width: Psizew5, height: Psizeh5 }, atLeast(Psizew5, least.popupPicture, pane), pane)
  return {
    ...lesson,
    ...answers.sizes,
    Col1: list.cols,
    Col2: answers.cols,
    Fsize1: atLeast(lesson.Fsize1, least.text, pane),
    Fsize2: atLeast(lesson.Fsize2, least.text, pane),
    Fsize5: atLeast(lesson.Fsize5, least.popupTitle, pane),
    Fsize6: atLeast(lesson.Fsize6, least.popupNote, pane),
    Psizew1: list.width,
    Psizeh1: list.height,
    Psizew5: popup.width,
    Psizeh5: popup.height,
  }
}

/** Returns the same for a question, whose sizes count only if it has columns of its own. `display` is that of its answers. */
export function questionIn<Question extends AnswerLayout & { Col3: number }>(pane: Size, question: Question, display: number) {
  if (!isPhone(pane) || !question.Col3) return question
  const { cols, sizes } = answerLayout(question, question.Col3, display, pane)
  return { ...question, ...sizes, Col3: cols }
}
