import { boxFieldNames } from '../../records/boxes'
import { answerKinds, displays, hasPicture, type Item0, item0, item0ReplyFields, uses } from '../../records/item0'
import { type Cue, cuesOf, idsIn } from '../../records/links'
import { fieldsOf, pick, toBody } from '../../records/record'
import { speechText } from '../audio/slot'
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
    Autxt: speechText(element.Autxt, element.Aufilename, element.Title),
    Autxt0: speechText(element.Autxt0, element.Aufilename0, element.Content),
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

const mediaFields = [...fieldsOf(item0ReplyFields), 'Picid', 'Picid1', 'Auid', 'Auid0', 'Vtid'] as const
/** A new element never takes these over. */
const resetFields = [
  ...mediaFields,
  ...(['ID', 'ID0', 'Title', 'Content', 'Link', 'Piclink', 'Txtlink', 'Indent', 'Cdate', 'Mid', 'Did', 'audios'] as const),
] as const

/** Returns the form of a new element, which takes over the settings of `model`, the one that was last shown or chosen. */
export function formForNew(
  context: ElementContext,
  initial: Pick<Item0, 'Lid' | 'Pid' | 'Seq'> & Partial<Pick<Item0, 'Title'>>,
  model = newForm(),
): ElementForm {
  const form = { ...model, ...pick(newForm(), resetFields) }
  // Like a photo, what follows it would hide its text, and another page may have no answers. A pasted copy has a title.
  const isPhoto = model.Static === uses.static && model.Txtpic === displays.picture
  if (!initial.Title && (isPhoto || model.Pid !== initial.Pid))
    Object.assign(form, pick(blank, ['Txtpic', 'Correct', ...boxFieldNames]))
  if (!context.placed) form.Static = uses.dynamic
  Object.assign(form, initial)
  if (!context.onPage) Object.assign(form, { Static: uses.dynamic, Correct: context.judged ? answerKinds.right : blank.Correct })
  return form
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
})

export const insertBody = (form: ElementForm) => toBody(toRecord(form), insertFields)
export const updateBody = (form: ElementForm) => toBody(toRecord(form), [...updateFields, 'Did'])

/** What makes a text of a page be read aloud. */
export const spokenText = { Static: uses.dynamic, Correct: answerKinds.readAloud }

/** Returns the form of the lines of a text. They are read aloud, or only to be seen. */
export function formForLines(
  context: ElementContext,
  initial: Pick<Item0, 'Lid' | 'Pid' | 'Seq'>,
  model: Item0 | undefined,
  isRead: boolean,
): ElementForm {
  const form = formForNew(context, initial, model && toForm(model))
  // The size of a picture doesn't suit a text.
  if (hasPicture(form.Txtpic)) Object.assign(form, pick(blank, boxFieldNames), { Txtpic: displays.text })
  if (!context.placed) return form
  // On a free page new lines are to be answered as the one before them.
  if (isRead && (context.reading || form.Static !== uses.dynamic)) Object.assign(form, spokenText)
  else if (!isRead) form.Static = uses.static
  return form
}
