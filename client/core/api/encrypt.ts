import type { ServerReply } from '../../../records/record'
import { isRefusal, post } from './http'
import { getPublickey } from './sys'

/** What never travels as typed, whichever body it is in. */
const secrets = ['password', 'validcode']

/** The server's key, '' before its first use. */
let key = ''

async function sealed(body: object) {
  const { JSEncrypt } = await import('jsencrypt')
  const rsa = new JSEncrypt()
  rsa.setPublicKey(key)
  const copy: Record<string, unknown> = { ...body }
  for (const name of secrets.filter((name) => copy[name])) {
    copy[name] = rsa.encrypt(String(copy[name]))
    if (!copy[name]) throw new Error(`The ${name} can't be encrypted.`)
  }
  return copy
}

/** Posts a copy of the body with its secrets encrypted. */
export async function postSealed<T>(endpoint: string, body: object): Promise<T | ServerReply> {
  key ||= await getPublickey()
  const used = key
  const reply = await post<T | ServerReply>(endpoint, await sealed(body))
  if (!isRefusal(reply)) return reply
  // The server never says that a key is old: telling it from a wrong password would help to decrypt what was overheard.
  key = await getPublickey()
  return key === used ? reply : post<T | ServerReply>(endpoint, await sealed(body))
}
