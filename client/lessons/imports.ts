import type { ServerReply } from '../../records/record'
import type { Field } from '../kit/fields'
import { uploadLessonPdf, uploadLessonPdf1, uploadLessonPpt, uploadLessonPpt1 } from '../core/api/lesson'

/** One lesson to be made, from a range of the file's pages. */
export interface Range {
  Title: string
  Pagefrom: number | string
  /** may be empty */
  Pageto: number | string
}

/** What the import dialog leaves to its opener: where the pages go. */
export interface Import {
  kind: 'pdf' | 'pptx'
  /** makes lessons, each from a titled range; else pages of one lesson */
  titled?: boolean
  /** the pages are drawn here and not by the server: without a choice of resolution and place */
  plain?: boolean
  upload(chosen: Chosen): Promise<ServerReply>
}

export interface Chosen {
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
  titled: true,
  upload({ minid, ...chosen }) {
    const [upload, upload1] = kind === 'pdf' ? [uploadLessonPdf, uploadLessonPdf1] : [uploadLessonPpt, uploadLessonPpt1]
    return (minid ? upload1 : upload)({ ...chosen, classify, seq })
  },
})

type Pages = Pick<Range, 'Pagefrom' | 'Pageto'>

/** As many pages as are drawn at once. */
const mostPages = 300

/** A range without an end goes on to the `next` one, or to the last page: the server leaves out those that a file has not. */
export function toNumbers({ Pagefrom, Pageto }: Pages, next?: Pages) {
  const from = Number(Pagefrom)
  const end = next ? Math.max(from, Number(next.Pagefrom) - 1) : Math.ceil(from / mostPages) * mostPages
  return { Pagefrom: from, Pageto: Pageto === '' ? end : Number(Pageto) }
}

/** What is wrong with a range of pages, if anything. */
export function pageFault(from: number, to: number): string | undefined {
  if (from > to) return '开始页码不能大于结束页码！'
  return from && to ? undefined : '开始页码不能等于0！'
}
export function rangeFault(ranges: readonly Range[]): string | undefined {
  if (!ranges.length) return '请输入课程名称及页码！'
  for (const { Title, Pagefrom, Pageto } of ranges) {
    const fault = pageFault(Number(Pagefrom), Number(Pageto)) ?? (Title ? undefined : '请填写标题！')
    if (fault) return fault
  }
  return undefined
}
