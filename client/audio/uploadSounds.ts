import { isDone } from '../../records/record'
import { uploadAudios } from '../core/api/au'
import { common } from '../core/common'
import { notifyError, notifySuccess } from '../kit/messages'
import { checkFile, pickFiles } from '../kit/pickFiles'

/** Lets the user pick sound files and uploads each as a record in the folder `tid`. Returns whether any were added. */
export async function uploadSounds(tid: number, userid = 0): Promise<boolean> {
  const file = await pickFiles(common.audiotypes, true)
  if (!file.length || !file.every((each) => checkFile(each, common.audiotypes))) return false
  const reply = await uploadAudios({ tid, userid, file })
  if (isDone(reply)) notifySuccess('上传音频成功！')
  else notifyError(reply.msg || '上传音频失败！')
  return isDone(reply)
}
