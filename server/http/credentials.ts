import { createHash, randomBytes } from 'node:crypto'
import type { FastifyRequest } from 'fastify'
import type { ServerContext } from '../db/context'
import type { Caller } from './endpoint'

export const hashOf = (text: string) => createHash('sha256').update(text).digest('hex')

/** Signs a device in; answers its token. */
export function signIn({ tables }: ServerContext, userid: number): string {
  const token = randomBytes(32).toString('base64url')
  tables.devices.insert({ userid, hash: hashOf(token), cdate: new Date().toISOString() })
  return token
}

/** Ends an account's sign-ins on every device but the one given. */
export const signOutAll = ({ store }: ServerContext, userid: number, but = 0) =>
  store.db.prepare('DELETE FROM device WHERE Userid = ? AND ID <> ?').run(userid, but)

const guest: Caller = { ID: 0, Role: 0, device: 0 }

/** Who sent a request, by the headers `Token` and `ID` or the same in its address; both count, or neither. */
export function authenticate(
  { store }: ServerContext,
  request: FastifyRequest,
): { caller: Caller; /** signed out since */ stale: boolean } {
  const { token, id } = request.headers.token ? request.headers : (request.query as Record<string, unknown>)
  if (!token || !id) return { caller: guest, stale: false }
  const sql = `SELECT u.ID, u.Role, d.ID AS device FROM device d JOIN user u ON u.ID = d.Userid
    WHERE d.Hash = ? AND u.ID = ? AND u.Valid = 1`
  const caller = store.db.prepare(sql).get(hashOf(String(token)), Number(id)) as Caller | undefined
  return { caller: caller ?? guest, stale: !caller }
}
