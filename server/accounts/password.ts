import {
  constants,
  createPrivateKey,
  createPublicKey,
  generateKeyPairSync,
  hkdfSync,
  privateDecrypt,
  randomBytes,
  scrypt,
  timingSafeEqual,
} from 'node:crypto'
import { existsSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { promisify } from 'node:util'

const derive = promisify<string, Buffer, number, { N: number; maxmem: number }, Buffer>(scrypt)
const scryptHash = (password: string, salt: Buffer) => derive(password, salt, 32, { N: 2 ** 15, maxmem: 2 ** 26 })

export const randomPassword = () => randomBytes(9).toString('base64url')

/** Returns what is stored for a password: its salt and its hash. */
export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16)
  return `${salt.toString('hex')}:${(await scryptHash(password, salt)).toString('hex')}`
}

/** It takes equally long when `stored` is empty, so that timing does not reveal which accounts exist. */
export async function verifyPassword(password: string, stored: string): Promise<boolean> {
  const [salt = '', hash = ''] = stored.split(':')
  const actual = await scryptHash(password, Buffer.from(salt, 'hex'))
  const expected = Buffer.from(hash, 'hex')
  return expected.length === actual.length && timingSafeEqual(expected, actual)
}

/** Every store has a key of its own, so its backups are known by this file. */
export const keyFileName = 'key.pem'

/**
 * Loads the RSA key pair with which browsers encrypt passwords. It is created at the first start and stays in the data folder.
 */
export function openKeyPair(folder: string) {
  const file = join(folder, keyFileName)
  if (!existsSync(file)) {
    const { privateKey } = generateKeyPairSync('rsa', { modulusLength: 2048 })
    // It gets its name when it is whole on the disk: no server starts with a key that a power failure has left empty.
    const part = `${file}.part`
    writeFileSync(part, privateKey.export({ type: 'pkcs8', format: 'pem' }), { mode: 0o600, flush: true })
    renameSync(part, file)
  }
  const key = createPrivateKey(readFileSync(file))
  return {
    publicKey: createPublicKey(key).export({ type: 'spki', format: 'pem' }) as string,
    /** signs what browsers keep */
    signingKey: Buffer.from(hkdfSync('sha256', key.export({ type: 'pkcs8', format: 'der' }), '', 'known browsers', 32)),
    /** Returns the trimmed password of a request, or an empty text if it can't be decrypted. */
    decryptPassword: (sent: unknown) => decrypt(key, String(sent ?? '')).trim(),
  }
}

/**
 * Node refuses to remove PKCS#1 v1.5 padding, because a caller who reveals bad padding is a padding oracle. So bad padding
 * returns an empty text, and callers must treat that like any wrong password: same work, same reply.
 */
function decrypt(key: ReturnType<typeof createPrivateKey>, base64: string): string {
  let block: Buffer
  try {
    block = privateDecrypt({ key, padding: constants.RSA_NO_PADDING }, Buffer.from(base64, 'base64'))
  } catch {
    return ''
  }
  const end = block.indexOf(0, 2)
  return block[0] === 0 && block[1] === 2 && end >= 10 ? block.toString('utf8', end + 1) : ''
}
