import type { FileLesson } from '../../records/lessonFile'
import { maxPages, type PageRange } from '../../records/pageRange'
import { common } from '../core/common'
import { extensionOf, nameWithoutExtension, photoAdvice } from '../core/files/content'
import { readLessons } from './lessonFile'
import { refuse } from './store'
import { addImagePages, newFileLesson } from './items'
import { loadPdf } from './loadPdf'
import { knownMedia, urlsIn } from './objectUrls'
import { type PageImage, toPageImage } from './pageImage'

/** Lesson files can be opened, and so can documents, pictures and videos, which become lessons. */
export const openableExtensions = () => ['.vorn', '.pdf', common.pictypes, common.videotypes].join()

/** The pages of a new lesson are stored in the best quality, since the document may be gone when they are needed again. */
const dpi = 200
const jpegQuality = 1

function lessonFromImages(Title: string, images: readonly PageImage[]) {
  // A document may be meant for any age.
  const lesson = newFileLesson({ Title, Agefrom: 1, Ageto: 12 })
  addImagePages(lesson, 0, images, false)
  // It isn't open yet, so its pictures would be released when another lesson is closed.
  for (const url of urlsIn([lesson])) knownMedia.delete(url)
  return lesson
}

/** Returns the lessons in a lesson file, or a new lesson made from a document, picture or video. */
export async function lessonsFromFile(file: File): Promise<FileLesson[]> {
  const extension = extensionOf(file.name)
  if (extension === '.vorn') return readLessons(file)
  if (!openableExtensions().split(',').includes(extension)) refuse(photoAdvice(extension) || `不支持的文件类型 ${extension}`)
  const Title = nameWithoutExtension(file)
  if (extension === '.pdf') {
    const { ranges, leftOut } = await (await loadPdf()).settlePdfRanges(file, [{ Title, Pagefrom: 1, Pageto: 0 }])
    return leftOut
      ? refuse(`一次最多导入${maxPages}页，请用“从PDF文件新建”按页码分几次导入！`)
      : [await lessonFromPdf(file, ranges[0]!)]
  }
  return [lessonFromImages(Title, [await toPageImage(file)])]
}

/** Returns a lesson made from a range of a PDF's pages. */
export async function lessonFromPdf(file: File, range: PageRange & { Title: string }) {
  const { renderPdfPages } = await loadPdf()
  return lessonFromImages(range.Title, await renderPdfPages(file, range, dpi, jpegQuality))
}
