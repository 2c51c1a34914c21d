import { lessonRoot } from '../../records/folders'
import type { Lesson } from '../../records/lesson'
import type { Selectlesson } from '../../records/selectlesson'
import { getLessonList } from '../core/api/lesson'
import { getSelectlessonList } from '../core/api/selectlesson'

/** A lesson as catalogues show it, whichever record it comes from. */
export interface CatalogueLesson {
  /** the lesson's own, and that of the row that puts it into a user's folder */
  ID: number
  rowID: number
  /** where it stands in the tree that it is listed by */
  folder: number
  Title: string
  Type: number
  Pictype0: number
  Picfilename0: string
  /** author, and whether only he may copy it */
  Cid: number
  Protect: number
  /** the whole record, unless the lesson stands in a user's folder */
  lesson?: Lesson
}

const ofLesson = (lesson: Lesson): CatalogueLesson => ({ ...lesson, rowID: 0, folder: lesson.Classify, lesson })
const ofRow = (row: Selectlesson): CatalogueLesson => ({
  ...row,
  ID: row.Lessonid,
  rowID: row.ID,
  folder: row.Treeid,
  Title: row.Ltitle,
  Type: row.Ltype,
})

/** The folder that stands for all lessons; 0 stands for those in none. */
export const allFolders = -1

export const platformLessons = async (title: string, classify = allFolders) =>
  (await getLessonList({ usertree: lessonRoot, classify, title })).map(ofLesson)

export const ownLessons = async (cid: number, usertree: number, title: string, classify = allFolders) =>
  (await getLessonList({ usertree, cid, classify, title })).map(ofLesson)

/** An author's favourites, or the lessons given to a student. */
export const selectedLessons = async (userid: number, ltitle: string, folder = allFolders) =>
  (await getSelectlessonList({ userid, ltitle }, folder)).map(ofRow)
