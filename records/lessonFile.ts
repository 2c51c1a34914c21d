import type { Selectcartoon } from './cartoon'
import type { Item } from './item'
import type { Item0 } from './item0'
import type { Lesson } from './lesson'
import type { Lessonstep } from './lessonstep'
import type { Audio, Lessonaudio } from './media'
import type { Result } from './result'

/*
 * Lesson files hold lessons with all of their own, as gzipped JSON: records as replies show them, and beside the name of
 * every file its content, as a data URL, '' for none.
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

/** The same of lessons. */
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

/** What a sound slot says in another voice version. */
type FileSound = Audio & { Aufilecontent: string }

/** A page or question with all its elements or answers, whatever they are for; or one of these. */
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
