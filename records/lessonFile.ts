import type { Selectcartoon } from './cartoon'
import type { Item } from './item'
import type { Item0 } from './item0'
import type { Lesson } from './lesson'
import type { Lessonstep } from './lessonstep'
import type { Audio, Lessonaudio } from './media'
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
