import { isDone, type ServerReply } from '../../records/record'
import type { SavedResult } from '../../records/result'
import { notifyResult, notifyWarning } from '../kit/messages'

/** Shows what became of a result, and returns whether nothing of it is left to save. `where` says where it is kept. */
export function notifyResultSaved(reply: ServerReply & Partial<SavedResult>, where = '') {
  if (!reply.isGone) return notifyResult(reply, `成绩保存成功！${where}`, '成绩保存失败！')
  notifyWarning(reply.msg!)
  return true
}

/** Returns whether the server has answered that a result is stored, or that its lesson is deleted. */
export const isSettled = (reply: ServerReply & Partial<SavedResult>) => isDone(reply) || !!reply.isGone
