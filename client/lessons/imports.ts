import type { ServerReply } from '../../records/record'
import type { Field } from '../kit/fields'
import { uploadLessonPdf, uploadLessonPdf1, uploadLessonPpt, uploadLessonPpt1 } from '../core/api/lesson'

/** What the import dialog leaves to its opener: where the pages go. */
export interface Import {
  kind: 'pdf' | 'pptx'
  /** makes lessons, each from a titled range; else pages of one lesson */
  createsLessons?: boolean
  /** the pages are drawn here and not by the server: without a choice of resolution and place */
  rendersLocally?: boolean
  upload(chosen: Chosen): Promise<ServerReply>
}

interface Chosen {
  file: File
  pagefrom: number
  pageto: number
  dpi: number
  /** percent of the width */
  bgheight: number
  /** 1 the pictures become backgrounds, 2 elements */
  forwhat: number
  lessons: { Title: string; Pagefrom: number; Pageto: number }[]
  /** 1: the new records get small IDs */
  minid: number
}

/** What each picture becomes on the page that is made for it. */
export const pictureUse: Field<{ forwhat: number }> = {
  label: '图片位置',
  field: 'forwhat',
  as: 'radio',
  options: [
    { Title: '背景', value: 1 },
    { Title: '题目', value: 2 },
  ],
}

/** New lessons in the folder `classify`, ordered like the record with the `seq` given. */
export const lessonImport = (kind: Import['kind'], classify: number, seq: number): Import => ({
  kind,
  createsLessons: true,
  upload({ minid, ...chosen }) {
    const [upload, upload1] = kind === 'pdf' ? [uploadLessonPdf, uploadLessonPdf1] : [uploadLessonPpt, uploadLessonPpt1]
    return (minid ? upload1 : upload)({ ...chosen, classify, seq })
  },
})
