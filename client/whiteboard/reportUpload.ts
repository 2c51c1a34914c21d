import { isDone, type ServerReply } from '../../records/record'
import { notifyError, notifySuccess } from '../kit/messages'

/** Awaits the storing of a picture, shows its outcome and returns whether it succeeded. */
export async function reportUpload(uploading: Promise<ServerReply>): Promise<boolean> {
  const reply = await uploading.catch(() => undefined)
  const isStored = !!reply && isDone(reply)
  if (isStored) notifySuccess(reply.msg || '上传图片成功！')
  else notifyError(reply?.msg || '上传图片失败！')
  return isStored
}
