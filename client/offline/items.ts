import { newElement } from '../../records/item'
import { cover, uses } from '../../records/item0'
import type { FileLesson, FileItem } from '../../records/lessonFile'
import type { insertItem } from '../core/api/lesson'
import { common } from '../core/common'
import { pick } from '../elements/form'
import { idsIn } from '../elements/links'
import { renew, wholeLesson, wholePart } from './copies'
import { lessonOf, numberAnew, partOf, partsOf } from './lessons'
import { putPicture } from './media'
import type { Sheet } from './sheets'
import { showPart } from './show'

const made = () => ({ Cid: common.userID, Cdate: new Date().toISOString() })

/** A new lesson, which joins the others once it is complete. */
export const newFileLesson = (fields: Partial<FileLesson> = {}) =>
  wholeLesson({ ...made(), Realname: common.realName, ...fields })

/** A new page of a lesson, or with a `Pid` a new element of a page. Its place is among its siblings. */
export function newPart(fields: Partial<FileItem> & Pick<FileItem, 'Lid' | 'Pid'>): FileItem {
  const part = wholePart({ ...(fields.Pid && newElement), ...made(), Pointspeed: common.pointspeed, ...fields })
  renew([part], new Map())
  return part
}

/** The element that shows a page's picture. */
export const newCover = ({ ID: Pid, Lid, Bgheight }: FileItem) => newPart({ ...cover(Bgheight), Lid, Pid })

/** Gives a lesson a page for each picture or video, as high as it is: behind the page, or on it. They follow the `Seq` given. */
export function addSheets(lesson: FileLesson, Seq: number, sheets: readonly Sheet[], behind: boolean) {
  for (const sheet of sheets) {
    const Bgheight = Math.round((100 * sheet.height) / sheet.width)
    const page = newPart({ Lid: lesson.ID, Pid: 0, Seq, Title: sheet.title, Bgheight })
    if (!behind) page.itemvs.push(newCover(page))
    putPicture(behind ? page : page.itemvs[0]!, '', sheet)
    lesson.itemvs.push(page)
  }
  numberAnew(lesson)
}

/** What a title of the lesson can lend to another, by the files that screens name as they load them. */
const loans = {
  aufilename: ['Aufilename', 'Aufilecontent'],
  aufilename0: ['Aufilename0', 'Aufilecontent0'],
  picfilename: [
    ...(['Picfilename', 'Picfilecontent', 'Pictype', 'Picwidth', 'Picheight'] as const),
    ...(['Picfilename_0', 'Picfilecontent_0', 'Pictype_0'] as const),
  ],
} as const

export function takeMedia(part: FileItem, wanted: Parameters<typeof insertItem>[2] = {}) {
  const all = partsOf(lessonOf(part.Lid).itemvs)
  for (const [name, fields] of Object.entries(loans)) {
    const file = wanted[name as keyof typeof loans]
    const lender = file && all.find((other) => showPart(other)[fields[0]] === file)
    if (lender) Object.assign(part, pick(lender, fields))
  }
}

/** Numbers those elements of each use that have a `Seq` between two by where they stand, in steps of 10 from the first. */
export function numberByPlace({ Lid, itemvs }: FileItem, from: number, to: number, edge: 'Left0' | 'Top0', falling: boolean) {
  for (const use of new Set(itemvs.map(({ Static }) => Static)))
    itemvs
      .filter(({ Static, Seq }) => Static === use && Seq >= from && Seq <= to)
      .toSorted((a, b) => (falling ? b[edge] - a[edge] : a[edge] - b[edge]) || a.Seq - b.Seq)
      .forEach((element, i) => (element.Seq = from + 10 * i))
  numberAnew(lessonOf(Lid))
}

/** The static elements of a page that an element makes appear are those listed, and no others. */
export function makeAppear({ ID, Pid }: FileItem, listed: readonly number[]) {
  for (const other of partOf(Pid).itemvs.filter(({ Static }) => Static === uses.static)) {
    const masters = idsIn(other.Mid).filter((master) => master !== ID)
    other.Mid = (listed.includes(other.ID) ? [...masters, ID] : masters).join()
  }
}
