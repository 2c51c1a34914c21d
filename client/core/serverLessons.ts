// All that editors and players ask of the place where a lesson lives, as the server answers it.
import * as log from './api/log'

export { getLesson, insertLesson, updateLesson } from './api/lesson'

// Pages, questions, elements and answers.
export { deleteItems, insertItem, updateItem, updateItemAll, updateItemdid, updateSeq } from './api/lesson'
export { addItems, updateItem0positions, updateStaytimes } from './api/item'
export { uploadItemPdf, uploadItemPictures, uploadItemPpt } from './api/item'

// Copies within the place; from one place to another goes what the first downloads and the second is uploaded.
export { copyItem, copyItem0, downloadItem, downloadItem0, getComponentList, uploadItem, uploadItem0 } from './api/lesson'

// Media, by the ID that their slot holds.
export { deletePicture, updatePic, uploadPicture } from './api/pic'
export { copyAudio, deleteAudio, makeAudio, updateAudio, updatePspeedm, uploadAudio } from './api/au'
export { uploadVtfile } from './api/item'

// Voice versions.
export {
  deleteLessonaudio,
  getLessonaudioList,
  insertLessonaudio,
  setdefaultlessonAudio,
  updateLessonaudio,
} from './api/lessonaudio'

// Playing.
export const insertLessonlog = (lid: number) => log.insertLessonlog(lid, 0)
export { getRunLessonstep } from './api/lessonstep'
export { getRunselectcartoonList } from './api/selectcartoon'
export { deleteResult, getResultList, insertResult } from './api/lesson'
