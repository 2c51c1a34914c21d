import { isDone, type ServerReply } from '../../records/record'
import { notifyError, notifySuccess } from '../kit/messages'

/** Awaits the storing of a picture, shows its outcome and returns whether it succeeded. An empty `done` is not shown. */
export async function reportUpload(uploading: Promise<ServerReply>, done = '上传图片成功！'): Promise<boolean> {
  const reply = await uploading.catch(() => undefined)
  const isStored = !!reply && isDone(reply)
  if (!isStored) notifyError(reply?.msg || '上传图片失败！')
  else if (done) notifySuccess(reply.msg || done)
  return isStored
}
