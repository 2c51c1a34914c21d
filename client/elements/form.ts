import { type Item0, item0, item0ReplyFields, uses } from '../../records/item0'
import { fieldsOf, toBody } from '../../records/record'
import { type Cue, cuesOf } from './cues'
import { dependentsOf, idsIn } from './links'
import type { ElementContext } from './context'

/** An element or answer as its dialog edits it. */
export type ElementForm = Omit<Item0, 'ID' | 'Star' | 'Mid' | 'Audioids'> & {
  /** none before it is made, unless an administrator types one */
  ID: number | string | null
  /** the ID that it was opened with and is saved under, 0 before it is made */
  ID0: number
  /** 1 the star comes, `delayStar` seconds after the page is solved; 0 it goes */
  Star0: number
  delayStar: number | string
  /** 1 the medal comes with its number of stars, `Medal`; 0 it goes */
  Medal0: number
  /** IDs: the dynamic elements that make a static one appear, and the other way round */
  Mid: number[]
  Did: number[]
  /** sounds during its video */
  audios: Cue[]
}

const blank: Item0 = { ...item0, ...item0ReplyFields }

/** Fields of a record, as another holds them. */
export const pick = <R extends object, K extends keyof R>(record: R, fields: readonly K[]) =>
  Object.fromEntries(fields.map((field) => [field, record[field]])) as Pick<R, K>

/** The edit copy. `elements` are all of its page: they hold the links to it. */
export function toForm(element: Item0, elements: readonly Item0[] = []): ElementForm {
  const { Star, Medal, Mid, ...same } = pick(element, fieldsOf(blank))
  return {
    ...same,
    ID0: element.ID,
    // A text of its own is what differs from the title; otherwise it follows the title.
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

export const boxes = ['Left0', 'Top0', 'Width0', 'Height0', 'Left1', 'Top1', 'Width1', 'Height1'] as const
const media = [...fieldsOf(item0ReplyFields), 'Picid', 'Picid1', 'Auid', 'Auid0', 'Vtid'] as const
/** What every new element begins with, besides having no media yet. In all else it is like the one that the form held. */
const anew = [...media, 'Title', 'Content', 'Link', 'Piclink', 'Txtlink', 'Indent', 'Cdate'] as const

/** The title of elements that cover their page; nothing new is as large. */
const background = '背景图片'

/** Makes a new element of what the form holds. `height` is that of the page, in percent of its width. */
export function beginAnew(form: ElementForm, place: ElementContext, height: number, given: Pick<Item0, 'Lid' | 'Pid' | 'Seq'>) {
  const first = !form.Title
  if (form.Title === background) Object.assign(form, pick(blank, boxes))
  else if (!first) form.Top0 += form.Top0 < height - 20 ? 10 : -10 // beside the other, not upon it
  // What follows a star, a medal or a writing area is seldom another.
  if (form.Static > uses.static) Object.assign(form, { Static: uses.static, Fcolor0: blank.Fcolor0 })
  Object.assign(form, pick(blank, anew), { ID: null, ID0: 0, Mid: [], Did: [], audios: [] }, given)
  if (!place.onPage || (first && !place.placed)) form.Static = uses.dynamic
  if (!place.onPage) form.Correct = place.judged ? 1 : blank.Correct
}

/** The server writes these, or a dialog of their own does. */
const notSent: string[] = ['Cid', 'Cdate', 'Pointspeed', 'Font0', 'Font1', 'Picid', 'Picid1', 'Vtid']
/** A new element gets its own from the server. */
const given: string[] = ['Auid', 'Auid0', 'Audioids']
const sent = fieldsOf(item0).filter((field) => !notSent.includes(field))
const sentAnew = sent.filter((field) => !given.includes(field))

const signed = (comes: number, count: number) => (comes ? count : 0 - count)
const number = (typed: number | string, empty: number) => (typed === '' ? empty : Number(typed))

/** The record again, as the server keeps it. */
const toRecord = (form: ElementForm) => ({
  ...form,
  Link: form.Link.trim(),
  Mid: form.Static === uses.static ? form.Mid.join() : '',
  Star: signed(form.Star0, number(form.delayStar, 0) + 1),
  Medal: signed(form.Medal0, number(form.Medal, 1)),
  Audioids: JSON.stringify(form.audios),
  Autxt: form.Autxt || form.Title,
})

export const insertBody = (form: ElementForm) => toBody(toRecord(form), sentAnew)
export const updateBody = (form: ElementForm) => toBody(toRecord(form), [...sent, 'Autxt', 'Autxt0'])

/** For elements made many at once, one for each piece of a text: each as a new one after the given one would be. */
export function insertBodyAfter(
  after: Item0 | undefined,
  place: ElementContext,
  height: number,
  { ID: Pid, Lid }: Pick<Item0, 'ID' | 'Lid'>,
) {
  const form = newForm()
  if (after) Object.assign(form, toForm(after))
  beginAnew(form, place, height, { Lid, Pid, Seq: after ? after.Seq + 5 : 0 })
  return insertBody({ ...form, Txtpic: 0 })
}
