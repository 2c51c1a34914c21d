import { createHash, randomBytes } from 'node:crypto'
import type { FastifyRequest } from 'fastify'
import type { House } from './house'
import type { Asker } from './endpoint'

export const hashOf = (text: string) => createHash('sha256').update(text).digest('hex')

/** Signs a device in; answers its token. */
export function signIn({ tables }: House, userid: number): string {
  const token = randomBytes(32).toString('base64url')
  tables.devices.insert({ userid, hash: hashOf(token), cdate: new Date().toISOString() })
  return token
}

/** Ends an account's sign-ins on every device but the one given. */
export const signOutAll = ({ store }: House, userid: number, but = 0) =>
  store.db.prepare('DELETE FROM device WHERE Userid = ? AND ID <> ?').run(userid, but)

const guest: Asker = { ID: 0, Role: 0, device: 0 }

/** Who sent a request, by the headers `Token` and `ID` or the same in its address; both count, or neither. */
export function askerOf({ store }: House, request: FastifyRequest): { asker: Asker; /** signed out since */ stale: boolean } {
  const { token, id } = request.headers.token ? request.headers : (request.query as Record<string, unknown>)
  if (!token || !id) return { asker: guest, stale: false }
  const sql = `SELECT u.ID, u.Role, d.ID AS device FROM device d JOIN user u ON u.ID = d.Userid
    WHERE d.Hash = ? AND u.ID = ? AND u.Valid = 1`
  const asker = store.db.prepare(sql).get(hashOf(String(token)), Number(id)) as Asker | undefined
  return { asker: asker ?? guest, stale: !asker }
}
