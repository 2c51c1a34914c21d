import type { ServerReply } from '../../../records/record'
import { isRefusal, isServerError, post } from './http'

const maxSilence = 5000

/**
 * Returns "OK" if the server is reachable. A machine that is switched off refuses nothing, so browsers wait for minutes. The
 * wait is limited where the page can have started without the server.
 */
export const testnet = () =>
  post<string>('testnet', undefined, undefined, {
    background: true,
    ...(navigator.serviceWorker?.controller && { maxSilence }),
  })

/** Returns whether the server answers. Nothing is said of a failure. */
export const isAnswering = () =>
  post<string>('testnet', undefined, undefined, { background: true, silent: true, maxSilence }).then(
    (reply) => reply === 'OK',
    () => false,
  )

/** Returns false if the server refuses the stored token. A failure of the server says nothing about the token. */
export async function testtoken() {
  const reply = await post<ServerReply>('testtoken', undefined, undefined, { background: true })
  return isServerError(reply) || !isRefusal(reply)
}
