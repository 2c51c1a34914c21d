import { createHash, randomBytes } from 'node:crypto'
import type { FastifyRequest } from 'fastify'
import type { House } from './app'
import { type Asker, done, type Endpoints, everyone, members } from './endpoint'

/** A device that is signed in. Only the hash of its token is kept. */
const token = { ID: 0, Userid: 0, Hash: '', Cdate: null as string | null }

const hashOf = (secret: string) => createHash('sha256').update(secret).digest('hex')

/** Signs a device in; answers its token. */
export function signIn({ store }: House, userid: number): string {
  const secret = randomBytes(32).toString('base64url')
  store.table('token', token, ['Hash', 'Userid']).insert({ userid, hash: hashOf(secret), cdate: new Date().toISOString() })
  return secret
}

/** Ends an account's sign-ins on every device. */
export const signOutAll = ({ store }: House, userid: number) => store.db.prepare('DELETE FROM token WHERE Userid = ?').run(userid)

const guest: Asker = { ID: 0, Role: 0 }

/** Who sent a request, by the headers `Token` and `ID` or the same in its address; both count, or neither. */
export function askerOf({ store }: House, request: FastifyRequest): { asker: Asker; /** signed out since */ stale: boolean } {
  const query = request.query as Record<string, unknown>
  const { token, id } = request.headers.token ? request.headers : query
  if (!token || !id) return { asker: guest, stale: false }
  const sql = 'SELECT u.ID, u.Role FROM token t JOIN user u ON u.ID = t.Userid WHERE t.Hash = ? AND u.ID = ? AND u.Valid = 1'
  const asker = store.db.prepare(sql).get(hashOf(String(token)), Number(id)) as Asker | undefined
  return { asker: asker ?? guest, stale: !asker }
}

export function accountEndpoints(house: House): Endpoints {
  house.store.table('token', token, ['Hash', 'Userid'])
  return {
    testnet: { roles: everyone, answer: () => 'OK' },
    testtoken: { roles: members, answer: () => done() },
  }
}
