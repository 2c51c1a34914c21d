import { withChildren } from '../../records/copies'
import { newElement } from '../../records/item'
import { cover, uses } from '../../records/item0'
import type { FileLesson, FileItem } from '../../records/lessonFile'
import { withTrigger } from '../../records/links'
import { type Edge, seqsByPosition } from '../../records/order'
import { pick } from '../../records/record'
import type { insertItem } from '../core/api/lesson'
import { common } from '../core/common'
import { assignNewIDs, completeLesson, completeItem } from './copies'
import { lessonOf, newID, renumberLesson, itemOf } from './store'
import { clearSound, putPicture } from './media'
import type { PageImage } from './pageImage'
import { itemForReply } from './replies'

const creationFields = () => ({ Cid: common.userID, Cdate: new Date().toISOString() })

/** Returns a new lesson. The caller adds it to the list. */
export const newFileLesson = (fields: Partial<FileLesson> = {}) =>
  completeLesson({ ...creationFields(), Realname: common.realName, ...fields })

/** Returns a new page, or with a `Pid` a new element. The caller adds it to its siblings. */
export function newFileItem(fields: Partial<FileItem> & Pick<FileItem, 'Lid' | 'Pid'>): FileItem {
  const item = completeItem({ ...(fields.Pid && newElement), ...creationFields(), Pointspeed: common.pointspeed, ...fields })
  assignNewIDs([item], new Map())
  return item
}

/** Returns a new element that covers the page and shows its picture. */
export const newCover = ({ ID: Pid, Lid, Bgheight }: FileItem) => newFileItem({ ...cover(Bgheight), Lid, Pid })

/** Returns a picture's height in percent of its width. */
export const heightOf = ({ width, height }: PageImage) => Math.round((100 * height) / width)

/** Adds a page at `Seq` for each picture or video, in its proportions. It becomes the background, or an element on the page. */
export function addImagePages(lesson: FileLesson, Seq: number, images: readonly PageImage[], asBackground: boolean) {
  for (const image of images) {
    const page = newFileItem({ Lid: lesson.ID, Pid: 0, Seq, Title: image.title, Bgheight: heightOf(image) })
    if (!asBackground) page.itemvs.push(newCover(page))
    putPicture(asBackground ? page : page.itemvs[0]!, '', image)
    lesson.itemvs.push(page)
  }
  renumberLesson(lesson)
}

/** The fields that an item takes over from another, by the request key that names the other's file. */
const reusableFields = {
  aufilename: ['Aufilename', 'Aufilecontent', 'Auwritten', 'Autxt'],
  aufilename0: ['Aufilename0', 'Aufilecontent0', 'Auwritten0', 'Autxt0'],
  picfilename: [
    ...(['Picfilename', 'Picfilecontent', 'Pictype', 'Picwidth', 'Picheight'] as const),
    ...(['Picfilename_0', 'Picfilecontent_0', 'Pictype_0'] as const),
  ],
} as const

/** Gives an item the media of other items of its lesson, which `wanted` names by their URLs. A sound stays in its voice. */
export function reuseMedia(item: FileItem, wanted: Parameters<typeof insertItem>[2] = {}) {
  const all = withChildren(lessonOf(item.Lid).itemvs)
  for (const [name, fields] of Object.entries(reusableFields)) {
    const file = wanted[name as keyof typeof reusableFields]
    const source = file && all.find((other) => itemForReply(other)[fields[0]] === file)
    if (source) Object.assign(item, pick(source, fields))
    const variant = !source && file && all.flatMap(({ audios }) => audios).find(({ Aufilecontent }) => Aufilecontent === file)
    if (!variant) continue
    const Alterid = name === 'aufilename' ? item.Auid : item.Auid0
    clearSound(Alterid, variant.Lessonaudioid)
    item.audios.push({ ...variant, ID: newID(), Alterid })
  }
}

/** Numbers a range of a page's elements by their position; see `seqsByPosition`. */
export function renumberByPosition({ Lid, itemvs }: FileItem, from: number, to: number, edge: Edge, descending: boolean) {
  for (const [element, Seq] of seqsByPosition(itemvs, from, to, edge, descending)) element.Seq = Seq
  renumberLesson(lessonOf(Lid))
}

/** Makes the listed static elements, and no others, appear with the given element. */
export function setDependents({ ID, Pid }: FileItem, dependentIDs: readonly number[]) {
  for (const other of itemOf(Pid).itemvs.filter(({ Static }) => Static === uses.static))
    other.Mid = withTrigger(other.Mid, ID, dependentIDs.includes(other.ID))
}
