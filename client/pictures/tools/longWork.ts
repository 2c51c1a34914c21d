import type { ServerReply } from '../../../records/record'
import { notifyInvalid } from '../../kit/invalid'
import { ask, notifySuccess } from '../../kit/messages'
import { type Check, firstFailure } from './rules'

/** Asks before a stored file is replaced for good. */
export const confirmReplacing = async (question: string) => (await ask(question, { yes: '确定替换' })) === 'yes'

/** Tells the user that `action` takes long, and returns the reply. */
export function announceLongWork(action: string, reply: Promise<ServerReply>) {
  notifySuccess(`${action}需要较长时间，请耐心等待！`)
  return reply
}

/** Returns whether all checks hold. The first that doesn't shows its message and marks its field. */
export function passes(checks: readonly Check[]): boolean {
  const failure = firstFailure(checks)
  if (failure) notifyInvalid(...failure)
  return !failure
}
