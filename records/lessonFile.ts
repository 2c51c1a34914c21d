import { type Selectcartoon, selectcartoon } from './cartoon'
import { type ElementList, type Item, newElement } from './item'
import { type Item0, item0ReplyFields } from './item0'
import { type Lesson, lesson, lessonReplyFields } from './lesson'
import { type Lessonstep, lessonstep } from './lessonstep'
import { type Audio, audio, type Lessonaudio, lessonaudio } from './media'
import { type Result, result } from './result'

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

type Fields = Record<string, unknown>

/** The fields of the picture slots that lessons and items have. */
export const pictureSlots = ['', '0', '1'].map((slot) => ({
  id: `Picid${slot}`,
  link: `Piclinkid${slot}`,
  name: `Picfilename${slot}`,
  content: `Picfilecontent${slot}`,
  preview: `Picfilecontent${slot}_0`,
}))

/** Returns whether a file has a name of the server's making. Files called `temp…` were never there. */
export const isOnServer = (name: unknown) => typeof name === 'string' && name !== '' && !name.startsWith('temp')

/**
 * A picture that several places of a lesson have is embedded in one of them. The others have its `Picid` in their `Piclinkid`:
 * references as it is, and copies as a negative number. This gives each place its picture.
 */
export class SharedPictures {
  private readonly embedded = new Map<unknown, Fields>()
  private readonly linked: { record: Fields; slot: (typeof pictureSlots)[number] }[] = []

  add(record: Fields) {
    for (const slot of pictureSlots) {
      const [id, content] = [record[slot.id], record[slot.content]]
      if (content && !this.embedded.has(id)) this.embedded.set(id, { content, preview: record[slot.preview] })
      if (record[slot.link]) this.linked.push({ record, slot })
    }
  }

  /** To be called when all records of the lesson are added. */
  fill() {
    // The copies come first, because a reference may lead to one.
    for (const areReferences of [false, true])
      for (const { record, slot } of this.linked) {
        const link = Number(record[slot.link])
        const isReference = link > 0
        if (isReference !== areReferences) continue
        if (!isReference) record[slot.link] = 0
        if (record[slot.content]) continue
        const picture = this.embedded.get(Math.abs(link))
        if (!picture) continue
        record[slot.content] = picture.content
        record[slot.preview] ||= picture.preview
        this.embedded.set(record[slot.id], picture)
      }
  }
}

type Contents<Files> = Record<Files[keyof Files] & string, string>

/** A sound slot's variant in another voice version. */
type FileSound = Audio & { Aufilecontent: string }

/** A page, question, element or answer in a lesson file. `itemvs` holds the children of every use. */
export type FileItem = Omit<Item0 & Item, ElementList> & Contents<typeof itemFiles> & { itemvs: FileItem[]; audios: FileSound[] }

export type FileLesson = Omit<Lesson, 'itemvs'> &
  Contents<typeof lessonFiles> & {
    itemvs: FileItem[]
    lessonaudios: Lessonaudio[]
    lessonsteps: Lessonstep[]
    selectcartoons: Selectcartoon[]
    results: Result[]
  }

const itemBlank = { ...newElement, ...item0ReplyFields }

type RecordKind = 'lesson' | 'item' | 'element' | 'variant' | 'voice' | 'steps' | 'result' | 'scene'

/** The kinds of record in a file: the fields of each, and the kind that each of its lists holds. */
const recordKinds: Record<RecordKind, { blank: Record<string, unknown>; lists?: Record<string, RecordKind> }> = {
  lesson: {
    blank: { ...lesson, ...lessonReplyFields },
    lists: { itemvs: 'item', lessonaudios: 'voice', lessonsteps: 'steps', results: 'result', selectcartoons: 'scene' },
  },
  item: { blank: itemBlank, lists: { itemvs: 'element', audios: 'variant', lessonaudios: 'voice' } },
  element: { blank: itemBlank, lists: { audios: 'variant' } },
  variant: { blank: audio },
  voice: { blank: lessonaudio },
  steps: { blank: lessonstep },
  result: { blank: result },
  scene: { blank: selectcartoon },
}

export const isRecord = (entry: unknown) => entry && typeof entry === 'object'

/**
 * Returns the records in an unchecked list from a file, and gives their fields the types that JSON writers mix up: an ID
 * written as text becomes a number, a title written as a number becomes text. Nested records are mended in place too.
 * `refuse` is called where something else stands for a nested list, because its content would be lost. Records in `restored`
 * are mended already.
 */
export function restoreTypes(
  list: unknown,
  kind: RecordKind,
  refuse: (reason: string) => never,
  restored?: ReadonlyMap<object, unknown>,
): Record<string, unknown>[] {
  const { blank, lists = {} } = recordKinds[kind]
  const records = Array.isArray(list) ? list.filter(isRecord) : []
  for (const record of records) {
    if (restored?.has(record)) continue
    for (const field in record) {
      const value = record[field]
      if (typeof value === 'string' && typeof blank[field] === 'number' && /^-?\d+(\.\d+)?$/.test(value))
        record[field] = Number(value)
      else if (typeof value === 'number' && typeof blank[field] === 'string') record[field] = String(value)
    }
    for (const [field, nestedKind] of Object.entries(lists)) {
      const nested = record[field]
      if (nested === undefined) continue
      // Some writers put null, '' or {} for an empty list.
      const isEmpty = !nested || (isRecord(nested) && !Object.keys(nested).length)
      if (!Array.isArray(nested) && !isEmpty) refuse('课件文件已损坏，无法读取！')
      record[field] = restoreTypes(nested, nestedKind, refuse, restored)
    }
  }
  return records
}
