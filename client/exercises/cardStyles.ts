import type { Item } from '../../records/item'
import { hasPicture, type Item0 } from '../../records/item0'
import type { Lesson } from '../../records/lesson'
import { common } from '../core/common'
import { withChosenFont } from '../play/chosenFont'
import { cursorStyle } from '../play/cursorStyles'
import { type Pane, panePixels } from '../play/geometry'
import { gridPictureStyle, type GridSlot, gridSlots, gridTextStyle, slotValues } from '../play/gridStyles'
import { wholePane } from '../play/pane'
import { familyOf, numberStyle, outline, type Style } from '../play/styles'
import { fittedSizes } from './fittedSize'
import { isPhone, lessonIn, questionIn } from './phoneLayout'
import type { Popup } from './popups'

/** A question or an answer on a card. `question` is the question on screen, whose own styles may replace the lesson's. */
export interface Card {
  lesson: Lesson
  record: Item | Item0
  kind: GridSlot
  question?: Item
  /** the font size in percent of the width, see cardSizes.ts */
  size: number
  /** The answer was given, and takes the colour for finished answers. */
  isDone?: boolean
}

/** Returns the pane as the user's zoom enlarges it. */
function zoomedPane(): Pane {
  const pane = wholePane.value
  return { ...pane, width: pane.width * common.scale, height: pane.height * common.scale }
}

/** Returns a percentage of the window's width in zoomed pixels. */
export const zoomedSize = (percent: number) => panePixels(zoomedPane()).vw2px(percent)

/** Returns a lesson and its question with the font, sizes and columns in which they are shown. */
export function asShown(lesson: Lesson, question?: Item) {
  const pane = wholePane.value
  return [lessonIn(pane, withChosenFont(lesson)), question && questionIn(pane, question, lesson.Txtpic0)] as const
}

/** Returns the style of a card's text. The zoom spares questions and their answers, and the user's colours spare answers. */
export function textStyle({ lesson, record, kind, question, size, isDone }: Card): Style {
  const pane = kind === gridSlots.list || kind === gridSlots.learn ? zoomedPane() : wholePane.value
  const isAnswer = kind === gridSlots.answer
  const Fcolor00 = isAnswer ? (question?.Fcolor00 ?? '') : common.Fontcolor0 || record.Fcolor00
  const colour = isAnswer ? (isDone ? question?.Fcolor40 || lesson.Fcolor40 : '') : common.Fontcolor
  return gridTextStyle(pane, { ...slotValues(withChosenFont(lesson), question, kind), size }, { ...record, Fcolor00 }, colour)
}

/** In percent of a wide window's height: a picture box below this counts as low. */
const lowBox = 15

/**
 * Returns the height of a picture in its box, in percent of the window's. Pictures keep their proportions, so on a wide screen a
 * low box would make them tiny. It grows two thirds of the way towards `lowBox`, as far as its width lets the picture grow. On an
 * upright screen a box is often far higher than its picture, and gives up the empty part.
 */
export function pictureHeight(box: { width: number; height: number }, { Picwidth, Picheight }: Item | Item0) {
  const { width, height } = wholePane.value
  const atFullWidth = ((box.width * width) / height) * (Picwidth && Picheight ? Picheight / Picwidth : 1)
  if (width <= height) return Picwidth ? Math.min(box.height, atFullWidth) : box.height
  return Math.max(box.height, Math.min(atFullWidth, (box.height + 2 * lowBox) / 3))
}

export function pictureStyle({ lesson, record, kind, question }: Card) {
  const slot = slotValues(...asShown(lesson, question), kind)
  return gridPictureStyle(zoomedPane(), { ...slot, height: pictureHeight(slot, record) }, record)
}

/** Returns the style of the word being spoken; a question's own colours apply only if it has columns of its own. */
export const spokenStyle = (lesson: Lesson, question?: Item) => cursorStyle(common, question?.Col3 ? question : lesson)

export const badgeStyle = ({ Isize1, Ficolor5, Fcolor0 }: Lesson) =>
  numberStyle(zoomedPane(), common.sizeSN || Isize1, common.colorSN || Ficolor5, Fcolor0)

/** The shares of the window that the popup's content may take: of its width, and of its height alone or above a keyboard. */
const popupRoom = { width: 0.74, height: 0.68, aboveKeyboard: 0.3, aboveKeyboardOnPhone: 0.2 }

const popupPictureHeight = ({ Psizew5, Psizeh5 }: Lesson, record: Item | Item0) =>
  pictureHeight({ width: Psizew5, height: Psizeh5 }, record)

/** Returns the size of the popup's title in percent of the width: the lesson's, or less where that would not fit. */
function titleSize(lesson: Lesson, record: Item | Item0, { display, withKeyboard }: Popup) {
  const { width, height } = wholePane.value
  const aboveKeyboard = isPhone(wholePane.value) ? popupRoom.aboveKeyboardOnPhone : popupRoom.aboveKeyboard
  const picture = hasPicture(display) && record.Pictype ? (popupPictureHeight(lesson, record) * height) / width : 0
  const note = record.Content ? lesson.Fsize6 * record.Lheight6 : 0
  const room = (100 * (withKeyboard ? aboveKeyboard : popupRoom.height) * height) / width
  const title = { texts: [record.Title], size: lesson.Fsize5, width: 100 * popupRoom.width, lineHeight: record.Lheight }
  return fittedSizes([title], room - picture - note)[0]!
}

/** Returns the styles of the popup's title, note and picture. */
export function popupStyles(stored: Lesson, record: Item | Item0, popup: Popup) {
  const [lesson] = asShown(stored)
  const { vw2px, vh2px } = panePixels(zoomedPane())
  const text = (size: number, colour: string, lineHeight: number, indent: number): Style => ({
    fontFamily: familyOf(lesson.Ffamily),
    fontSize: `${vw2px(size)}px`,
    color: common.Fontcolor || colour,
    lineHeight,
    textIndent: `${indent}em`,
    ...outline(common.Fontcolor0 || lesson.Fcolor0, vw2px(size / 20)),
  })
  return {
    title: text(titleSize(lesson, record, popup), lesson.Fcolor5, record.Lheight, record.Indent),
    note: text(lesson.Fsize6, lesson.Fcolor6, record.Lheight6, record.Indent6),
    picture: { width: `${vw2px(lesson.Psizew5)}px`, height: `${vh2px(popupPictureHeight(lesson, record))}px` },
  }
}
