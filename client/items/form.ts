import { clamp } from '../../records/clamp'
import { isFixedPage, type Item, item, itemReplyFields } from '../../records/item'
import { fieldsOf, isOneOf, pick, toBody } from '../../records/record'
import { speechText } from '../audio/slot'

/** A page or question as its dialog edits it. `ID` is null until it is created. */
export type ItemForm = Omit<Item, 'ID'> & {
  ID: number | string | null
  /** The ID under which the record is stored, 0 until it is created. */
  ID0: number
  /** a new page begins with an element for its background picture */
  createitem0: boolean
  /** The page's height if it is fixed. `Bgheight` is the one it has if it scrolls, so that trying the one leaves the other. */
  fixedHeight: number
}

const blank = { ...item, ...itemReplyFields }

/** The range of a page's height, in percent of its width, or of the window's height where it is fixed. */
export const pageHeightRange = (fixed: number): [number, number] => (fixed ? [100, 500] : [50, 500])

/** A page whose height is still the first one takes the shape of its first picture. It returns that height, or undefined. */
export function heightForPicture({ Bgfixed, Bgheight }: Pick<Item, 'Bgfixed' | 'Bgheight'>, width: number, height: number) {
  if (isFixedPage({ Bgfixed }) || Bgheight !== item.Bgheight || !width || !height) return undefined
  return clamp(Math.round((100 * height) / width), ...pageHeightRange(0))
}

/** Returns a copy for editing, without the item's elements. A height outside the range for the kind of page is clamped. */
export function toForm(row: Item): Omit<ItemForm, 'createitem0'> {
  const copy = pick(row, fieldsOf(blank))
  const isFixed = isFixedPage(row)
  const { Picwidth, Picheight } = row
  return {
    ...copy,
    ID0: row.ID,
    Autxt: speechText(row.Autxt, row.Aufilename, row.Title),
    Autxt0: speechText(row.Autxt0, row.Aufilename0, row.Content),
    // What the author tries begins as high as the window, or as its picture.
    Bgheight: isFixed
      ? (heightForPicture({ ...item, Bgfixed: 0 }, Picwidth, Picheight) ?? item.Bgheight)
      : clamp(row.Bgheight, ...pageHeightRange(0)),
    fixedHeight: isFixed ? clamp(row.Bgheight, ...pageHeightRange(1)) : 100,
  }
}

export const newForm = (): ItemForm => ({ ...toForm(blank), ID: null, createitem0: false })

/** The server or a separate dialog writes these fields. */
const notSent: string[] = ['Cid', 'Cdate', 'Pointspeed', 'Picid', 'Picid1']
const updateFields = fieldsOf(item).filter((field) => !notSent.includes(field))

/** The server assigns a new item its sounds and the colours of its reading progress. */
const setByServer = ['Auid', 'Auid0', 'Ucolor', 'Ufcolor'] as const
const insertFields = updateFields.filter((field) => !isOneOf<string>(setByServer, field))

/** A new item takes over the type and style of the one shown before. These fields start anew. */
const freshFields = [
  ...(['ID', 'ID0', 'Cdate', 'Title', 'Content', 'Ffamily', 'Pagenum', 'Staytime', 'Staytime1', 'Txtpic'] as const),
  ...(['Picid', 'Picid1', 'Pointspeed', ...setByServer] as const),
  ...fieldsOf(itemReplyFields),
]
export const resetForNew = (form: ItemForm, initial: Pick<Item, 'Lid' | 'Seq'>) =>
  Object.assign(form, pick(newForm(), freshFields), initial)

/** Converts the form back to the stored record's format. */
export const toRecord = (form: ItemForm) => ({
  ...form,
  Bgheight: isFixedPage(form) ? form.fixedHeight : form.Bgheight,
})

export const insertBody = (form: ItemForm) => toBody(toRecord(form), insertFields)
export const updateBody = (form: ItemForm) => toBody(toRecord(form), updateFields)
