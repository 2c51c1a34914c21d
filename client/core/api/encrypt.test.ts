/*
 * Checks that `postEncrypted` encrypts the password and fetches the key again only after a
 * refusal. A simulated server behind the axios adapter gives out the public key of its current
 * pair and decrypts with the private one, so a password passes only if the client used the current
 * key.
 */
import { constants, generateKeyPairSync, privateDecrypt } from 'node:crypto'
import { beforeEach, expect, test, vi } from 'vitest'

vi.mock('../common', () => ({ common: { serverPath: '/', token: 'secret', userID: 7 } }))
vi.stubGlobal('navigator', { userAgent: 'Chrome' })

const keys = [0, 1].map(() =>
  generateKeyPairSync('rsa', {
    modulusLength: 1024,
    publicKeyEncoding: { type: 'spki', format: 'pem' },
    privateKeyEncoding: { type: 'pkcs8', format: 'pem' },
  }),
)

/** A server that knows one password, and has the key of this number. */
const server = { key: 0, asked: 0 }
function answer(endpoint: string, body: string) {
  if (endpoint === 'sys/getpublickey') {
    server.asked++
    return keys[server.key]!.publicKey
  }
  const { username, password } = JSON.parse(body)
  try {
    // Decrypts the raw block with its padding left in, so only the ending is compared.
    const key = { key: keys[server.key]!.privateKey, padding: constants.RSA_NO_PADDING }
    // The padding ends with a zero.
    if (privateDecrypt(key, Buffer.from(password, 'base64')).toString().endsWith('\0芝麻开门'))
      return { ID: 7, Username: username }
  } catch {
    // Encrypted with another key: refused like any wrong password.
  }
  return { code: 1, msg: '用户名或密码错误！' }
}

let postEncrypted: typeof import('./encrypt').postEncrypted
beforeEach(async () => {
  // `encrypt.ts` keeps the key in a module variable, so `asked` counts from nothing only with
  // fresh modules. The adapter has to be set on the instance imported after this.
  vi.resetModules()
  Object.assign(server, { key: 0, asked: 0 })
  const { http } = await import('./send')
  http.defaults.adapter = async (config) => ({
    data: answer(config.url!, config.data),
    status: 200,
    statusText: '',
    headers: {},
    config,
  })
  ;({ postEncrypted } = await import('./encrypt'))
})

const user = { ID: 7, Username: 'li' }
const refusal = { code: 1, msg: '用户名或密码错误！' }

test('the password alone is encrypted, in a copy of the form, with a key asked for once', async () => {
  const form = { username: 'li', password: '芝麻开门' }
  expect(await postEncrypted('user/login', form)).toEqual(user)
  expect(await postEncrypted('user/login', form)).toEqual(user)
  expect(form.password).toBe('芝麻开门')
  expect(server.asked).toBe(1)
})

test('a refusal is tried again only when the server has another key', async () => {
  expect(await postEncrypted('user/login', { username: 'li', password: 'x' })).toEqual(refusal)
  // The client still holds the first key, so its post is refused; the key it then fetches differs,
  // and the post is repeated.
  server.key = 1
  expect(await postEncrypted('user/login', { username: 'li', password: '芝麻开门' })).toEqual(user)
})
