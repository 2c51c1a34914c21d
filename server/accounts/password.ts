import {
  constants,
  createPrivateKey,
  createPublicKey,
  generateKeyPairSync,
  privateDecrypt,
  randomBytes,
  scrypt,
  timingSafeEqual,
} from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { promisify } from 'node:util'

const derive = promisify<string, Buffer, number, { N: number; maxmem: number }, Buffer>(scrypt)
const hashOf = (password: string, salt: Buffer) => derive(password, salt, 32, { N: 2 ** 15, maxmem: 2 ** 26 })

/** What is stored in a password's place: its salt and its hash. */
export async function hashed(password: string): Promise<string> {
  const salt = randomBytes(16)
  return `${salt.toString('hex')}:${(await hashOf(password, salt)).toString('hex')}`
}

/** An account without a password, or no account at all, takes as long to refuse as any other. */
export async function isPassword(password: string, stored: string): Promise<boolean> {
  const [salt = '', hash = ''] = stored.split(':')
  const given = await hashOf(password, Buffer.from(salt, 'hex'))
  const kept = Buffer.from(hash, 'hex')
  return kept.length === given.length && timingSafeEqual(kept, given)
}

/** The key pair under which browsers send passwords. It is made at the first start and never leaves the data folder. */
export function openKey(folder: string) {
  const file = join(folder, 'key.pem')
  if (!existsSync(file)) {
    const { privateKey } = generateKeyPairSync('rsa', { modulusLength: 2048 })
    writeFileSync(file, privateKey.export({ type: 'pkcs8', format: 'pem' }), { mode: 0o600 })
  }
  const key = createPrivateKey(readFileSync(file))
  return {
    publicKey: createPublicKey(key).export({ type: 'spki', format: 'pem' }) as string,
    /** The password in a request, without spaces at its ends; an empty text for whatever isn't one. */
    read: (sent: unknown) => unsealed(key, String(sent ?? '')).trim(),
  }
}

/**
 * Node refuses to take this padding (PKCS#1 v1.5) off, since telling a bad one from a wrong password betrays the message
 * bit by bit. So whoever calls this treats an empty text as any wrong password: same work, same answer.
 */
function unsealed(key: ReturnType<typeof createPrivateKey>, base64: string): string {
  let block: Buffer
  try {
    block = privateDecrypt({ key, padding: constants.RSA_NO_PADDING }, Buffer.from(base64, 'base64'))
  } catch {
    return ''
  }
  const end = block.indexOf(0, 2)
  return block[0] === 0 && block[1] === 2 && end >= 10 ? block.toString('utf8', end + 1) : ''
}
