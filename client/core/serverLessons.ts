// The server's implementation of `LessonSource`: every call that editors and players make about a lesson.
import type { Picture } from '../../records/media'
import type { ServerReply } from '../../records/record'
import * as au from './api/au'
import * as log from './api/log'
import * as pic from './api/pic'

/** Whether the lessons are in a file. */
export const isFile: boolean = false

/** Returns where work in a lesson belongs, by which it is found again after its page was closed. */
export const placeOf = (lid: number) => `server ${lid}`

export { getLesson, getLessonList, insertLesson, updateLesson } from './api/lesson'

// Pages, questions, elements and answers.
export { copyItem, copyItem0, deleteItems, getItems, insertItem, updateItem, updateItemAll, updateSeq } from './api/lesson'
export { addItems, updateItem0positions } from './api/item'
export { uploadItemPdf, uploadItemPictures, uploadItemPpt } from './api/item'

// Media, by the ID that their slot holds.
export { deletePicture, updatePic, uploadPicture } from './api/pic'
export { deleteAudio, makeAudio, updateAudio, updatePspeedm, uploadAudio } from './api/au'
export { uploadVtfile } from './api/item'

/** Copies a file of the picture library into slots. `islesson` 1: the `ids` are lessons, whose pages take it as background. */
export const copyFromLibrary = (ids: number[], chosen: Picture, islesson: 0 | 1 = 0) =>
  pic.copyPicture(ids, chosen.ID, 0, islesson, 0)

/** Copies a system sound into a slot. The reply has the URL of the slot's sound. */
export async function copyClip(
  { ID, Filename }: Picture,
  id: number,
  lessonaudioid: number,
): Promise<ServerReply & { url?: string }> {
  return { ...(await au.copyAudio({ picid: ID, auid: id }, lessonaudioid)), url: Filename }
}

/** On the server every medium in a slot has a record of its own. A lesson file holds bare files, and has none of this. */
export const mediaRecords = { getLinks: pic.getLinks, linkPicture: pic.linkPicture, updatePicture: pic.updatePicture }

// Voice versions.
export {
  deleteLessonaudio,
  getLessonaudioList,
  insertLessonaudio,
  setdefaultlessonAudio,
  updateLessonaudio,
} from './api/lessonaudio'

// Playing.
export { getRunLessonstep } from './api/lessonstep'
export { getRunselectcartoonList } from './api/selectcartoon'
export const insertLessonlog = (lid: number) => log.insertLessonlog(lid, 0)
export { deleteResult, getResultList, insertResult } from './api/lesson'
