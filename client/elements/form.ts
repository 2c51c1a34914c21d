import { answerKinds, displays, type Item0, item0, item0ReplyFields, uses } from '../../records/item0'
import { type Cue, cuesOf, idsIn } from '../../records/links'
import { seqAfter } from '../../records/order'
import { fieldsOf, pick, toBody } from '../../records/record'
import { dependentsOf } from './links'
import type { ElementContext } from './context'

/** An element or answer as its dialog edits it. */
export type ElementForm = Omit<Item0, 'ID' | 'Star' | 'Mid' | 'Audioids'> & {
  /** Null until the element is created, unless an administrator types one. */
  ID: number | string | null
  /** The ID under which the record is stored, 0 until it is created. */
  ID0: number
  /** 1: the star appears `delayStar` seconds after the page is solved. 0: it disappears. */
  Star0: number
  delayStar: number | string
  /** 1: the medal appears once `Medal` stars are earned. 0: it disappears. */
  Medal0: number
  /** `Mid` holds the IDs of the dynamic elements that reveal this static one; `Did` is the reverse. */
  Mid: number[]
  Did: number[]
  /** The cues of its video. */
  audios: Cue[]
}

const blank: Item0 = { ...item0, ...item0ReplyFields }

/** Returns a copy for editing. `elements` are all elements of its page, which hold the links to it. */
export function toForm(element: Item0, elements: readonly Item0[] = []): ElementForm {
  const { Star, Medal, Mid, ...unchanged } = pick(element, fieldsOf(blank))
  return {
    ...unchanged,
    ID0: element.ID,
    // A speech text equal to the title is left empty, so that it follows changes of the title.
    Autxt: element.Autxt === element.Title ? '' : element.Autxt,
    Star0: Number(Star > 0),
    delayStar: Math.abs(Star) - 1,
    Medal0: Number(Medal > 0),
    Medal: Math.abs(Medal),
    Mid: idsIn(Mid),
    Did: dependentsOf(element.ID, elements),
    audios: cuesOf(element),
  }
}

export const newForm = (): ElementForm => ({ ...toForm(blank), ID: null })

export const boxFieldNames = ['Left0', 'Top0', 'Width0', 'Height0', 'Left1', 'Top1', 'Width1', 'Height1'] as const
const mediaFields = [...fieldsOf(item0ReplyFields), 'Picid', 'Picid1', 'Auid', 'Auid0', 'Vtid'] as const
/** These fields are reset for a new element. All others carry over from the element that the form held. */
const resetFields = [...mediaFields, 'Title', 'Content', 'Link', 'Piclink', 'Txtlink', 'Indent', 'Cdate'] as const

/** The title of an element that covers its page. A new element inherits nothing from it, unless it is a pasted copy. */
const backgroundTitle = '背景图片'

/** Turns the form into that of a new element. `pageHeight` is in percent of the page's width. */
export function resetForNew(
  form: ElementForm,
  context: ElementContext,
  pageHeight: number,
  initial: Pick<Item0, 'Lid' | 'Pid' | 'Seq'> & Partial<Pick<Item0, 'Title'>>,
) {
  if (form.Title === backgroundTitle && !initial.Title) Object.assign(form, newForm())
  const isFirst = !form.Title
  if (!isFirst) form.Top0 += form.Top0 < pageHeight - 20 ? 10 : -10 // This avoids covering the previous one.
  // A star, medal or writing area is seldom followed by another.
  if (form.Static > uses.static) Object.assign(form, pick(blank, ['Static', 'Fcolor0', ...boxFieldNames]))
  Object.assign(form, pick(blank, resetFields), { ID: null, ID0: 0, Mid: [], Did: [], audios: [] }, initial)
  if (!context.onPage || (isFirst && !context.placed)) form.Static = uses.dynamic
  if (!context.onPage) form.Correct = context.judged ? answerKinds.right : blank.Correct
}

/** The server or a separate dialog writes these fields. */
const notSent: string[] = ['Cid', 'Cdate', 'Pointspeed', 'Font0', 'Font1', 'Picid', 'Picid1', 'Vtid']
/** The server assigns these to a new element. */
const setByServer: string[] = ['Auid', 'Auid0', 'Audioids']
const updateFields = fieldsOf(item0).filter((field) => !notSent.includes(field))
const insertFields = updateFields.filter((field) => !setByServer.includes(field))

const signed = (appears: number, count: number) => (appears ? count : 0 - count)
const numberOr = (typed: number | string, fallback: number) => (typed === '' ? fallback : Number(typed))

/** Converts the form back to the stored record's format. */
const toRecord = (form: ElementForm) => ({
  ...form,
  Link: form.Link.trim(),
  Mid: form.Static === uses.static ? form.Mid.join() : '',
  Star: signed(form.Star0, numberOr(form.delayStar, 0) + 1),
  Medal: signed(form.Medal0, numberOr(form.Medal, 1)),
  Audioids: JSON.stringify(form.audios),
  Did: form.Did.join(),
  Autxt: form.Autxt || form.Title,
})

export const insertBody = (form: ElementForm) => toBody(toRecord(form), insertFields)
export const updateBody = (form: ElementForm) => toBody(toRecord(form), [...updateFields, 'Did', 'Autxt', 'Autxt0'])

/** Returns the insert body of a new text element that follows `after`. Splitting a text uses it for every piece. */
export function insertBodyAfter(
  after: Item0 | undefined,
  context: ElementContext,
  pageHeight: number,
  { ID: Pid, Lid }: Pick<Item0, 'ID' | 'Lid'>,
) {
  const form = newForm()
  if (after) Object.assign(form, toForm(after))
  resetForNew(form, context, pageHeight, { Lid, Pid, Seq: seqAfter(after) })
  // The size of a picture doesn't suit a text.
  if (form.Txtpic !== displays.text) Object.assign(form, pick(blank, boxFieldNames), { Top0: form.Top0 })
  return insertBody({ ...form, Txtpic: displays.text })
}
