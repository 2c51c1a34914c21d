import type { Item } from '../../records/item'
import type { Item0 } from '../../records/item0'
import { pick } from '../../records/record'
import type { LessonSource } from '../core/lessonSource'

/** Selects the slot: '' for the title's sound, '0' for the content's. */
export type Suffix = '' | '0'

/** The sound fields that pages, questions, elements and answers share. */
export type SoundFields = Pick<
  Item & Item0,
  'Title' | 'Content' | 'Lid' | 'Pid' | 'Pointspeed' | `${'Auid' | 'Autxt' | 'Aufilename' | 'Auwritten'}${Suffix}`
>

/** The sound in one slot, with its texts and its owner. */
export interface SlotSound {
  /** the slot's sound record */
  id: number
  /** The file's URL, '' while there is none. */
  file: string
  /** whether a person made the sound, which synthesis then doesn't replace unasked */
  isOwn: boolean
  /** The text to synthesise. */
  text: string
  /** what is written beside the slot */
  written: string
  /** What the sound says, if that is another text. */
  otherText: string
  /** The text that is underlined during playback. */
  title: string
  /** hundredths of a second by which the reading progress leads the sound */
  pointspeed: number
  lid: number
  /** the page or question that the slot belongs to */
  item: number
}

/** The options of the sound dialog that depend on its opener. */
export interface SoundOptions {
  /** The voice version being edited, 0 for the default voice. */
  lessonaudioid?: number
  /** Offers the system's feedback clips for `answerKinds.right` or `answerKinds.wrong`. */
  iscorrect?: number
  /** Where the lesson is stored. The default is the server. */
  source?: LessonSource
}

/** Returns the sound in one of a record's slots. `ID0` is the ID under which the record is stored. */
export function soundInSlot(record: SoundFields & { ID0: number }, suffix: Suffix): SlotSound {
  const title = suffix ? record.Content : record.Title
  const [file, stored, spokenFor] = [record[`Aufilename${suffix}`], record[`Autxt${suffix}`], record[`Auwritten${suffix}`]]
  // A reading that was corrected, such as 哨小离家 for 少小离家, holds as long as what it stands for.
  const otherText = file && title && stored !== title && spokenFor !== title ? stored : ''
  return {
    id: record[`Auid${suffix}`],
    file,
    isOwn: !!file && !spokenFor,
    written: title,
    text: otherText ? title : stored || title,
    otherText,
    title,
    pointspeed: record.Pointspeed,
    lid: record.Lid,
    item: record.Pid || record.ID0,
  }
}

/**
 * Returns a slot's stored text for a form. A sound keeps the text that it says. Before there is a sound, a text equal to what is
 * written is left empty, so that it follows its changes.
 */
export const speechText = (stored: string, file: string, written: string) =>
  file ? stored || written : stored === written ? '' : stored

/** Copies one slot from a reloaded record into the form, and leaves the form's other fields alone. */
export function copySoundSlot(form: SoundFields, { Pointspeed, ...record }: SoundFields, suffix: Suffix) {
  const [text, file, spokenFor] = [`Autxt${suffix}`, `Aufilename${suffix}`, `Auwritten${suffix}`] as const
  const written = suffix ? form.Content : form.Title
  Object.assign(form, { Pointspeed, [text]: speechText(record[text], record[file], written), ...pick(record, [file, spokenFor]) })
}
