import type { EndpointName } from '../../../records/endpoints'
import type { ServerReply } from '../../../records/record'
import { loadCode } from '../loadCode'
import { isRefusal, send } from './send'
import { getPublickey } from './sys'

/** The body fields that are always sent encrypted. */
const secretFields = ['password', 'validcode']

/** The server's key, '' before its first use. */
let key = ''

export const loadEncryption = () => loadCode(() => import('jsencrypt'))

async function encryptSecrets(body: object) {
  const { JSEncrypt } = await loadEncryption()
  const rsa = new JSEncrypt()
  rsa.setPublicKey(key)
  const copy: Record<string, unknown> = { ...body }
  for (const name of secretFields.filter((name) => copy[name])) {
    copy[name] = rsa.encrypt(String(copy[name]))
    if (!copy[name]) throw new Error(`The ${name} can't be encrypted.`)
  }
  return copy
}

/** Posts a copy of the body with its secrets encrypted. With `isWrite` the server carries it out once. */
export async function postEncrypted<T>(endpoint: EndpointName, body: object, isWrite = false): Promise<T | ServerReply> {
  // Encryption gives another text each time, so the write is recognised by the body.
  const post = async (): Promise<T | ServerReply> =>
    (await send(endpoint, { data: await encryptSecrets(body), content: { ...body } }, isWrite)).data
  key ||= await getPublickey()
  const used = key
  const reply = await post()
  if (!isRefusal(reply)) return reply
  // The server may have a new key but never says so: an error distinct from a wrong password would be a padding oracle.
  key = await getPublickey()
  return key === used ? reply : post()
}
