import type { ServerReply } from '../../records/record'
import { usernameTaken } from '../../records/user'
import { notifyInvalid } from '../kit/invalid'
import { notifySaved } from '../kit/messages'

/** Like `notifySaved`, for the form of an account: a login name that is taken is marked in its field. */
export function notifyAccountSaved(reply: ServerReply, action: string): boolean {
  if (reply.msg !== usernameTaken) return notifySaved(reply, action)
  notifyInvalid('Username', usernameTaken)
  return false
}
