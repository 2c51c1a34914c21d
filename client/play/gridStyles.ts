import type { Item } from '../../records/item'
import type { Item0 } from '../../records/item0'
import type { Lesson } from '../../records/lesson'
import { type Pane, panePixels } from './geometry'
import { familyOf, outline, type Style } from './styles'

/** What a question and an answer share of text box and picture frame. */
type Framed = Pick<
  Item0 | Item,
  | 'Txtbwidth'
  | 'Txtbstyle'
  | 'Txtbcolor'
  | 'Txtbgcolor'
  | 'Lheight'
  | 'Indent'
  | 'Picbwidth'
  | 'Picbstyle'
  | 'Picbcolor'
  | 'Picbgcolor'
  | 'Fcolor00'
>

/** Where a question or an answer stands: in the preview or summary, in the learn step, above its answers, among them, or in the popup. */
export const gridSlots = { list: 1, learn: 2, question: 3, answer: 4, popup: 5 } as const
/** The digit that ends the names of the lesson's size and colour fields for that position. */
export type GridSlot = (typeof gridSlots)[keyof typeof gridSlots]

/** Returns a slot's font, colour and sizes. A page with columns of its own overrides those of question and answers. */
export function slotValues(lesson: Lesson, page: Item | null | undefined, slot: GridSlot) {
  const value = {
    family: familyOf(lesson.Ffamily),
    size: lesson[`Fsize${slot}`],
    colour: lesson[`Fcolor${slot}`],
    outlineColour: lesson.Fcolor0,
    width: lesson[`Psizew${slot}`],
    height: lesson[`Psizeh${slot}`],
  }
  if (!page || !(page.Col3 > 0) || (slot !== gridSlots.question && slot !== gridSlots.answer)) return value
  return {
    ...value,
    family: familyOf(page.Ffamily, lesson.Ffamily),
    size: page[`Fsize${slot}`],
    colour: page[`Fcolor${slot}`] || value.colour,
    width: page[`Psizew${slot}`],
    height: page[`Psizeh${slot}`],
  }
}
export type SlotValues = ReturnType<typeof slotValues>

/** Returns the text style of a question or answer in a grid. `ownColour` replaces the slot's. */
export function gridTextStyle(
  pane: Pane,
  { family, size, colour, outlineColour }: SlotValues,
  record: Framed,
  ownColour = '',
): Style {
  const { vw2px } = panePixels(pane)
  return {
    fontFamily: family,
    fontSize: `${vw2px(size)}px`,
    color: ownColour || colour,
    lineHeight: record.Lheight,
    textIndent: `${record.Indent}em`,
    border: record.Txtbwidth ? `${record.Txtbwidth}px ${record.Txtbstyle} ${record.Txtbcolor}` : undefined,
    backgroundColor: record.Txtbgcolor || undefined,
    ...outline(record.Fcolor00 || outlineColour, vw2px(size / 20)),
  }
}

/** Returns the picture style of a question or answer in a grid; its frame lines up with a text of the same slot. */
export function gridPictureStyle(pane: Pane, { width, height }: SlotValues, record: Framed): Style {
  const { vw2px, vh2px } = panePixels(pane)
  const frame = 2 * record.Txtbwidth - 2 * record.Picbwidth
  return {
    boxSizing: 'content-box',
    width: `${vw2px(width) + frame}px`,
    height: `${vh2px(height) + frame}px`,
    border: record.Picbwidth ? `${record.Picbwidth}px ${record.Picbstyle} ${record.Picbcolor}` : undefined,
    backgroundColor: record.Picbgcolor || undefined,
  }
}

/** Returns the number of columns: the page's own columns, else the lesson's. */
export const colsOf = (lesson: Pick<Lesson, 'Col2'>, page: Pick<Item, 'Col3'>) => Math.max(1, page.Col3 || lesson.Col2)

/** Returns a page's question, whose picture is the page's second one: the first is the background. */
export const questionOf = (page: Item): Item => ({
  ...page,
  Pictype: page.Pictype1,
  Picfilename: page.Picfilename1,
  Picwidth: page.Picwidth1,
  Picheight: page.Picheight1,
  Pictype_0: page.Pictype1_0,
  Picfilename_0: page.Picfilename1_0,
})
