import { pictureUses } from '../../records/item'
import type { ServerReply } from '../../records/record'
import type { Field } from '../kit/fields'
import { uploadLessonPdf, uploadLessonPdf1, uploadLessonPpt, uploadLessonPpt1 } from '../core/api/lesson'

/** The target of an import: the opener of `ImportFile` decides where the pages go. */
export interface Import {
  kind: 'pdf' | 'pptx'
  /** Each titled range of pages becomes a lesson. Otherwise the pages are added to one lesson. */
  createsLessons?: boolean
  /** The browser renders the pages, not the server, so resolution and picture use are fixed. */
  rendersLocally?: boolean
  /** `made` counts the lessons that exist although a later one failed. */
  upload(settings: ImportSettings): Promise<ServerReply & { made?: number }>
}

interface ImportSettings {
  file: File
  pagefrom: number
  pageto: number
  dpi: number
  /** The height of a page, in percent of its width. */
  bgheight: number
  /** See `pictureUses`. */
  forwhat: number
  lessons: { Title: string; Pagefrom: number; Pageto: number }[]
  /** With 1 the new records get small IDs. */
  minid: number
}

/** The form field that asks what an imported picture becomes. */
export const pictureUse: Field<{ forwhat: number }> = {
  label: '图片位置',
  field: 'forwhat',
  as: 'radio',
  options: [
    { Title: '背景', value: pictureUses.background },
    { Title: '题目', value: pictureUses.element },
  ],
}

/** Returns the target for new lessons in the folder `classify`, ordered after the lesson with the given `seq`. */
export const lessonImport = (kind: Import['kind'], classify: number, seq: number): Import => ({
  kind,
  createsLessons: true,
  upload({ minid, ...settings }) {
    const [upload, upload1] = kind === 'pdf' ? [uploadLessonPdf, uploadLessonPdf1] : [uploadLessonPpt, uploadLessonPpt1]
    return (minid ? upload1 : upload)({ ...settings, classify, seq })
  },
})
