import type { FileLesson } from '../../records/lessonFile'
import { common } from '../core/common'
import { extensionOf, nameWithoutExtension } from '../core/files/content'
import { readLessons } from './files'
import { refuse } from './lessons'
import { addSheets, newFileLesson } from './items'
import { type Sheet, sheetOf } from './sheets'

/** What can be opened: lesson files, and documents and pictures that become lessons. */
export const openable = () => ['.vorn', '.pdf', common.pictypes, common.videotypes].join()

const dpi = 200

function lessonOfSheets(Title: string, sheets: readonly Sheet[]) {
  const lesson = newFileLesson({ Title })
  addSheets(lesson, 0, sheets, false)
  return lesson
}

/** The lessons that a file holds, or the one that it becomes. */
export async function lessonsFrom(file: File): Promise<FileLesson[]> {
  const extension = extensionOf(file.name)
  if (extension === '.vorn') return readLessons(file)
  if (!openable().split(',').includes(extension)) refuse(`不支持的文件类型 ${extension}`)
  const Title = nameWithoutExtension(file)
  if (extension === '.pdf') return lessonsOfRanges(file, [{ Title, Pagefrom: 1, Pageto: Infinity }])
  return [lessonOfSheets(Title, [await sheetOf(file)])]
}

/** One lesson for each range of a PDF's pages. */
export async function lessonsOfRanges(file: File, ranges: readonly { Title: string; Pagefrom: number; Pageto: number }[]) {
  const { pdfSheets } = await import('./pdf')
  const lessons: FileLesson[] = []
  for (const { Title, Pagefrom, Pageto } of ranges)
    lessons.push(lessonOfSheets(Title, await pdfSheets(file, Pagefrom, Pageto, dpi)))
  return lessons
}
