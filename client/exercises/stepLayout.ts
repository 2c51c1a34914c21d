import type { Item } from '../../records/item'
import type { Item0 } from '../../records/item0'
import type { Lesson } from '../../records/lesson'
import { common } from '../core/common'
import type { Size } from '../ink/pictures'
import { withoutBrackets } from '../play/blank'
import { withChosenFont } from '../play/chosenFont'
import { panePixels } from '../play/geometry'
import { gridSlots } from '../play/gridStyles'
import { wholePane } from '../play/pane'
import { askedCards, type Cards, questionLayout } from '../play/questionLayout'
import { numberStyle } from '../play/styles'
import { hidesQuestions } from './exercise'
import type { Popup } from './popups'

// The room that each learning step has for its cards, in pixels. Their sizes follow from it, see questionLayout.ts.

/** A window of less than this height, under the toolbar, is a phone's on its side. It shows no caption. */
const lowPane = 450
/** Returns the area between a step's caption and its bar. */
function stepRoom(): Size {
  const { width, height } = wholePane.value
  return { width: 0.96 * width, height: height - (height < lowPane ? 104 : 160) }
}

const layoutIn = (room: Size, lesson: Lesson, cards: Cards[], question?: Item) =>
  questionLayout(wholePane.value, room, withChosenFont(lesson), question, cards)

/** Returns the sizes of all questions, in a grid. `under` is the height of what stands under each. */
export function listLayout(lesson: Lesson, records: readonly Item[], under = 0) {
  const { width, height } = stepRoom()
  const rows = Math.ceil(records.length / lesson.Col1)
  return layoutIn({ width, height: height - under * rows }, lesson, [{ slot: gridSlots.list, records, cols: lesson.Col1 }])
}

export const learnLayout = (lesson: Lesson, question: Item) =>
  layoutIn(stepRoom(), lesson, [{ slot: gridSlots.learn, records: [question] }])

/** Returns the side of the loudspeaker that stands for a hidden question. */
export const loudspeakerSize = (lesson: Lesson, question: Item) =>
  Math.max(64, panePixels(wholePane.value).vw2px(0.8 * (question.Col3 ? question : lesson).Fsize3))

/** Returns the sizes of a question and of its answers. They don't change with what the child fills in. */
export function stepLayout(lesson: Lesson, question: Item, step: number) {
  const answers = question.itemvs!.map((each) => ({ ...each, Title: withoutBrackets(each.Title), Txtpic: lesson.Txtpic0 }))
  const cards = askedCards(lesson, { ...question, Txtpic: lesson.Txtpic }, answers)
  const room = stepRoom()
  if (!hidesQuestions(step)) return layoutIn(room, lesson, cards, question)
  return layoutIn({ ...room, height: room.height - loudspeakerSize(lesson, question) }, lesson, cards.slice(1), question)
}

/** The panel for speaking or writing leaves a question this share of a wide window's width, or of an upright one's height. */
const panelLeaves = { width: 0.34, height: 0.25 }
export function panelLayout(lesson: Lesson, question: Item) {
  const { width, height } = stepRoom()
  const isWide = wholePane.value.width > wholePane.value.height
  const room = isWide ? { width: panelLeaves.width * width, height } : { width, height: panelLeaves.height * height }
  return layoutIn(room, lesson, [{ slot: gridSlots.question, records: [question] }], question)
}

/** The share of the window for the popup's content, alone or above a keyboard. */
const popupShare = { width: 0.76, height: 0.72, aboveKeyboard: 0.24 }
export function popupLayout(lesson: Lesson, record: Item | Item0, { display, withKeyboard }: Popup) {
  const { width, height } = wholePane.value
  const note = record.Content ? panePixels(wholePane.value).vw2px(lesson.Fsize6) * record.Lheight6 : 0
  const room = {
    width: popupShare.width * width,
    height: (withKeyboard ? popupShare.aboveKeyboard : popupShare.height) * height - note,
  }
  return layoutIn(room, lesson, [{ slot: gridSlots.popup, records: [{ ...record, Txtpic: display }] }])
}

/** Returns how the numbers of cards look. */
export function numbersIn({ Isize1, Ficolor5, Fcolor0 }: Lesson) {
  const size = common.scale * (common.sizeSN || Isize1)
  return numberStyle(wholePane.value, size, common.colorSN || Ficolor5, Fcolor0)
}
