import { type Item, item, itemReplyFields } from '../../records/item'
import { fieldsOf, toBody } from '../../records/record'

/** A page or question as its dialog edits it. It has no ID before it is made. */
export type ItemForm = Omit<Item, 'ID'> & {
  ID: number | string | null
  /** the ID that it was opened with and is saved under, 0 before it is made */
  ID0: number
  /** a new page begins with an element for its background picture */
  createitem0: boolean
}

const blank = { ...item, ...itemReplyFields }

/** The range of a page's height, in percent of its width, or of the window's height where it is fixed. */
export const pageHeights = (fixed: number): [number, number] => (fixed ? [100, 500] : [50, 500])

/**
 * The edit copy. What an item on screen holds besides, such as its elements, stays out of the form. A height that doesn't
 * suit the page, such as one taken over from a page of the other kind, is mended even if nobody looks at it.
 */
export function toForm(row: Item): Omit<ItemForm, 'createitem0'> {
  const copy = Object.fromEntries(fieldsOf(blank).map((field) => [field, row[field]])) as unknown as Item
  const [least, most] = pageHeights(row.Bgfixed)
  return { ...copy, Bgheight: Math.max(least, Math.min(row.Bgheight, most)), ID0: row.ID }
}

export const newForm = (): ItemForm => ({ ...toForm(blank), ID: null, createitem0: false })

/** What every new item begins with. In all else it is like the item last edited here, and the first like `newForm`. */
const anew = ['Title', 'Content', 'Ffamily', 'Autxt', 'Autxt0', 'Pagenum', 'Staytime', 'Staytime1', 'Txtpic'] as const
export function beginAnew(form: ItemForm, given: Pick<Item, 'Lid' | 'Seq'>) {
  const fresh = Object.fromEntries(anew.map((field) => [field, blank[field]]))
  Object.assign(form, fresh, { ID: null, ID0: 0, Pid: 0, Cdate: null }, given)
}

/** The server writes these, or a dialog of their own does. */
const notSent: string[] = ['Cid', 'Cdate', 'Pointspeed', 'Picid', 'Picid1']
const sent = fieldsOf(item).filter((field) => !notSent.includes(field))

/** The server gives a new item its sounds and the colours of its reading progress. */
const given: string[] = ['Auid', 'Auid0', 'Ucolor', 'Ufcolor']
const sentAnew = sent.filter((field) => !given.includes(field))

export const insertBody = (form: ItemForm) => toBody(form, sentAnew)
/** Without a text of its own the title is what will be spoken. */
export const updateBody = (form: ItemForm) => toBody({ ...form, Autxt: form.Autxt || form.Title }, [...sent, 'Autxt', 'Autxt0'])
