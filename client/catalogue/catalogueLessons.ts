import { lessonRoot } from '../../records/folders'
import type { LessonTile } from '../../records/lesson'
import type { Pay } from '../../records/pay'
import type { PageQuery } from '../../records/record'
import type { Selectlesson } from '../../records/selectlesson'
import { getLessonTiles, getTilePage } from '../core/api/lesson'
import { getPayList } from '../core/api/pay'
import { getSelectlessonList } from '../core/api/selectlesson'

/** A lesson as catalogues show it, whichever record it comes from. */
export interface CatalogueLesson {
  /** The lesson's ID. */
  ID: number
  /** The ID of the `Selectlesson` row that puts the lesson into a user's folder; 0 without such a row. */
  rowID: number
  /** The lesson's folder in the tree that it is listed by. */
  folder: number
  Title: string
  Type: number
  Pictype0: number
  Picfilename0: string
  /** The author, and whether only he may copy the lesson. */
  Cid: number
  Protect: number
  /** The lesson's own record. A lesson that comes from a `Selectlesson` row or a purchase lacks it. */
  lesson?: LessonTile
}

export const fromLesson = (lesson: LessonTile): CatalogueLesson => ({ ...lesson, rowID: 0, folder: lesson.Classify, lesson })
const fromSelectlesson = (row: Selectlesson): CatalogueLesson => ({
  ...row,
  ID: row.Lessonid,
  rowID: row.ID,
  folder: row.Treeid,
  Title: row.Ltitle,
  Type: row.Ltype,
})
const fromPay = (pay: Pay): CatalogueLesson => ({
  ...pay,
  ID: pay.Lessonid,
  rowID: 0,
  folder: 0,
  Title: pay.Ltitle,
  Type: pay.Ltype,
  Pictype0: pay.Pictypel,
  Picfilename0: pay.Picfilenamel,
})

/** The folder ID that lists the lessons of all folders. The ID 0 lists those in no folder. */
export const allFolders = -1

export const platformLessons = async (title: string, classify = allFolders, only: { type?: number; feeid?: number } = {}) =>
  (await getLessonTiles({ usertree: lessonRoot, classify, title, ...only })).map(fromLesson)

/** Loads a page of an author's own lessons. */
export async function ownLessons(filter: Parameters<typeof getTilePage>[0], page: PageQuery) {
  const { total, rows } = await getTilePage(filter, page)
  return { total, rows: rows.map(fromLesson) }
}

/** Loads an author's favourites, or the lessons assigned to a student. */
export const selectedLessons = async (userid: number, ltitle: string, folder = allFolders, ltype?: number) =>
  (await getSelectlessonList({ userid, ltitle, ltype }, folder)).map(fromSelectlesson)

/** Loads the lessons whose purchase by a user is still valid. A lesson that was bought twice is listed once. */
export async function boughtLessons(userid: number, ltitle: string): Promise<CatalogueLesson[]> {
  const purchases = await getPayList({ userid, ltitle }, 1, 'lesson')
  return [...new Map(purchases.map((pay) => [pay.Lessonid, fromPay(pay)])).values()]
}
