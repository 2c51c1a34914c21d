import { isRefusal, isServerError, post, write } from './http'

/** Returns "OK" if the server is reachable. */
export const testnet = () => post<string>('testnet')

/** Returns false if the server refuses the stored token. A failure of the server says nothing about the token. */
export async function testtoken() {
  const reply = await write('testtoken')
  return isServerError(reply) || !isRefusal(reply)
}
