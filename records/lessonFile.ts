import type { Selectcartoon } from './cartoon'
import { type Item, newElement } from './item'
import { type Item0, item0ReplyFields } from './item0'
import { type Lesson, lesson, lessonReplyFields } from './lesson'
import { type Lessonstep, lessonstep } from './lessonstep'
import { type Audio, audio, type Lessonaudio, lessonaudio } from './media'
import type { Result } from './result'

/*
 * A lesson file is gzipped JSON: a list of lessons with all the records that belong to them, in the format of replies.
 * Beside every file name is a field with the file's content as a data URL, '' for none.
 */

/** Fields of pages, questions, elements and answers that name a file, with the field that holds its content. */
export const itemFiles = {
  Picfilename: 'Picfilecontent',
  Picfilename_0: 'Picfilecontent_0',
  Picfilename1: 'Picfilecontent1',
  Picfilename1_0: 'Picfilecontent1_0',
  Aufilename: 'Aufilecontent',
  Aufilename0: 'Aufilecontent0',
  Vtfilename: 'Vtfilecontent',
} as const

/** The same for the fields of lessons. */
export const lessonFiles = {
  Picfilename0: 'Picfilecontent0',
  Picfilename0_0: 'Picfilecontent0_0',
  Picfilename1: 'Picfilecontent1',
  Picfilename1_0: 'Picfilecontent1_0',
  Aufilenamec: 'Aufilecontentc',
  Aufilenamef: 'Aufilecontentf',
  Aufilenamep: 'Aufilecontentp',
} as const

type Contents<Files> = Record<Files[keyof Files] & string, string>

/** A sound slot's variant in another voice version. */
type FileSound = Audio & { Aufilecontent: string }

/** A page, question, element or answer in a lesson file. `itemvs` holds the children of every use. */
export type FileItem = Omit<Item0 & Item, 'itemvs' | 'itemvstatics' | 'itemvstars' | 'itemvmedals' | 'itemvhands'> &
  Contents<typeof itemFiles> & { itemvs: FileItem[]; audios: FileSound[] }

export type FileLesson = Omit<Lesson, 'itemvs'> &
  Contents<typeof lessonFiles> & {
    itemvs: FileItem[]
    lessonaudios: Lessonaudio[]
    lessonsteps: Lessonstep[]
    selectcartoons: Selectcartoon[]
    results: Result[]
  }

const itemBlank = { ...newElement, ...item0ReplyFields }

type RecordKind = 'lesson' | 'item' | 'element' | 'variant' | 'voice' | 'steps'

/** The kinds of record in a file: the fields of each, and the kind that each of its lists holds. */
const recordKinds: Record<RecordKind, { blank: Record<string, unknown>; lists?: Record<string, RecordKind> }> = {
  lesson: { blank: { ...lesson, ...lessonReplyFields }, lists: { itemvs: 'item', lessonaudios: 'voice', lessonsteps: 'steps' } },
  item: { blank: itemBlank, lists: { itemvs: 'element', audios: 'variant', lessonaudios: 'voice' } },
  element: { blank: itemBlank, lists: { audios: 'variant' } },
  variant: { blank: audio },
  voice: { blank: lessonaudio },
  steps: { blank: lessonstep },
}

/**
 * Returns the records in an unchecked list from a file. Numbers that were written as text, such as IDs, are turned into
 * numbers in place, also in the nested records.
 */
export function restoreNumbers(list: unknown, kind: RecordKind): Record<string, unknown>[] {
  const { blank, lists = {} } = recordKinds[kind]
  const records = Array.isArray(list) ? list.filter((entry) => entry && typeof entry === 'object') : []
  for (const record of records) {
    for (const [field, value] of Object.entries(record))
      if (typeof blank[field] === 'number' && typeof value === 'string' && /^-?\d+(\.\d+)?$/.test(value))
        record[field] = Number(value)
    for (const [field, nested] of Object.entries(lists)) restoreNumbers(record[field], nested)
  }
  return records
}
