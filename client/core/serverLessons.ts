// The server's implementation of `LessonSource`: every call that editors and players make about a lesson.
import * as log from './api/log'

export { getLesson, getLessonList, insertLesson, updateLesson } from './api/lesson'

// Pages, questions, elements and answers.
export { copyItem, copyItem0, deleteItems, insertItem, updateItem, updateItemAll, updateSeq } from './api/lesson'
export { addItems, updateItem0positions } from './api/item'
export { uploadItemPdf, uploadItemPictures, uploadItemPpt } from './api/item'

// Media, by the ID that their slot holds.
export { deletePicture, updatePic, uploadPicture } from './api/pic'
export { deleteAudio, makeAudio, updateAudio, updatePspeedm, uploadAudio } from './api/au'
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
export { getRunLessonstep } from './api/lessonstep'
export { getRunselectcartoonList } from './api/selectcartoon'
export const insertLessonlog = (lid: number) => log.insertLessonlog(lid, 0)
export { deleteResult, getResultList, insertResult } from './api/lesson'
