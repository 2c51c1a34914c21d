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

/** The lesson's size and colour fields for each position in which questions and answers are shown. */
const slots = {
  /** preview and summary */
  1: { size: 'Fsize1', colour: 'Fcolor1', width: 'Psizew1', height: 'Psizeh1' },
  /** learn step */
  2: { size: 'Fsize2', colour: 'Fcolor2', width: 'Psizew2', height: 'Psizeh2' },
  /** the question above its answers */
  3: { size: 'Fsize3', colour: 'Fcolor3', width: 'Psizew3', height: 'Psizeh3' },
  /** answers */
  4: { size: 'Fsize4', colour: 'Fcolor4', width: 'Psizew4', height: 'Psizeh4' },
} as const
export type GridSlot = keyof typeof slots

/** Returns a slot's font, colour and sizes. A page overrides those of slots 3 and 4 if it has columns of its own. */
function slotValues(lesson: Lesson, page: Item | null | undefined, slot: GridSlot) {
  const { size, colour, width, height } = slots[slot]
  const value = {
    family: familyOf(lesson.Ffamily),
    size: lesson[size],
    colour: lesson[colour],
    width: lesson[width],
    height: lesson[height],
  }
  if (!page || !(page.Col3 > 0) || slot === 1 || slot === 2) return value
  const { size: ownSize, colour: ownColour, width: ownWidth, height: ownHeight } = slots[slot]
  return {
    family: familyOf(page.Ffamily, lesson.Ffamily),
    size: page[ownSize],
    colour: page[ownColour] || value.colour,
    width: page[ownWidth],
    height: page[ownHeight],
  }
}

/** Returns the text style of a question or answer in a grid. `done` is the colour of a finished answer. */
export function gridTextStyle(
  pane: Pane,
  lesson: Lesson,
  page: Item | null | undefined,
  slot: GridSlot,
  record?: Framed,
  done = '',
): Style {
  const { vw2px } = panePixels(pane)
  const { family, size, colour } = slotValues(lesson, page, slot)
  return {
    fontFamily: family,
    fontSize: `${vw2px(size)}px`,
    color: done || colour,
    lineHeight: record?.Lheight ?? 1.2,
    textIndent: `${record?.Indent ?? 0}em`,
    border: record?.Txtbwidth ? `${record.Txtbwidth}px ${record.Txtbstyle} ${record.Txtbcolor}` : undefined,
    backgroundColor: record?.Txtbgcolor || undefined,
    ...outline(record?.Fcolor00 || lesson.Fcolor0, vw2px(size / 20)),
  }
}

/** Returns the picture style of a question or answer in a grid; its frame lines up with a text of the same slot. */
export function gridPictureStyle(
  pane: Pane,
  lesson: Lesson,
  page: Item | null | undefined,
  slot: GridSlot,
  record: Framed,
): Style {
  const { vw2px, vh2px } = panePixels(pane)
  const { width, height } = slotValues(lesson, page, slot)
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

export const rowsOf = <T>(items: readonly T[], cols: number): T[][] =>
  Array.from({ length: Math.ceil(items.length / cols) }, (_, row) => items.slice(row * cols, (row + 1) * cols))
