import type { Item } from '../../records/item'
import type { Item0 } from '../../records/item0'
import type { LessonSource } from '../core/lessonSource'

/** The sound of a title, or with the suffix 0 that of the content. */
export type Suffix = '' | '0'

/** Pages, questions, elements and answers speak alike. */
export type Speaking = Pick<
  Item & Item0,
  'Title' | 'Content' | 'Lid' | 'Pid' | 'Pointspeed' | 'Auid' | 'Autxt' | 'Aufilename' | 'Auid0' | 'Autxt0' | 'Aufilename0'
>

/** The sound of a slot, and what is said about it. */
export interface Spoken {
  /** the slot's sound record */
  id: number
  /** where the sound lies, '' for none yet */
  file: string
  /** what is to be spoken */
  text: string
  /** what is read along while it is heard */
  title: string
  /** hundredths of a second by which the reading progress leads the sound */
  pointspeed: number
  lid: number
  /** the page or question that the slot belongs to */
  item: number
}

/** What else depends on who asks. */
export interface Circumstances {
  /** the voice version spoken in, 0 the default voice */
  lessonaudioid?: number
  /** the system's clips that can be chosen: those for right answers (1), or for wrong ones (0) */
  iscorrect?: number
  /** where the lesson lives; the server, unless it is given */
  source?: LessonSource
}

/** What a record says in a slot. `ID0` is the ID that it is stored under. */
export function spokenIn(record: Speaking & { ID0: number }, suffix: Suffix): Spoken {
  const title = suffix ? record.Content : record.Title
  return {
    id: record[`Auid${suffix}`],
    file: record[`Aufilename${suffix}`],
    text: record[`Autxt${suffix}`] || title,
    title,
    pointspeed: record.Pointspeed,
    lid: record.Lid,
    item: record.Pid || record.ID0,
  }
}

/** Takes over what a record read anew says in a slot. All else stays as it was typed. */
export function takeSound(form: Speaking, { Pointspeed, ...record }: Speaking, suffix: Suffix) {
  const [text, file] = [`Autxt${suffix}`, `Aufilename${suffix}`] as const
  Object.assign(form, { Pointspeed, [text]: record[text], [file]: record[file] })
}
