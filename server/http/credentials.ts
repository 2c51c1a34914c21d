import { createHash, randomBytes } from 'node:crypto'
import type { FastifyRequest } from 'fastify'
import type { ServerContext } from '../db/context'
import type { Caller } from './endpoint'
import { roles } from '../../records/user'

export const hashOf = (text: string) => createHash('sha256').update(text).digest('hex')

/** A sign-in ends when nobody has used it for this long. The longest holidays are shorter. */
const maxIdleDays = 180
const dayBefore = (days: number) => new Date(Date.now() - days * 24 * 60 * 60_000).toISOString().slice(0, 10)

/** Signs a device in and returns its token. */
export function signIn({ store, tables }: ServerContext, userid: number): string {
  store.db.prepare('DELETE FROM device WHERE Used < ?').run(dayBefore(maxIdleDays))
  const token = randomBytes(32).toString('base64url')
  tables.devices.insert({ Userid: userid, Hash: hashOf(token), Cdate: new Date().toISOString(), Used: dayBefore(0) })
  return token
}

/** Signs an account out on every device except one. */
export const signOutAll = ({ store }: ServerContext, userid: number, exceptDevice = 0) =>
  store.db.prepare('DELETE FROM device WHERE Userid = ? AND ID <> ?').run(userid, exceptDevice)

export const guest: Caller = { ID: 0, Role: roles.guest, device: 0 }

/** Identifies the sender by `Token` and `ID`, from the headers or else the query. He is a guest unless both match a device. */
export function authenticate(
  { store, tables }: ServerContext,
  request: FastifyRequest,
): { caller: Caller; /** the token is no longer valid */ stale: boolean } {
  const { token, id } = request.headers.token ? request.headers : (request.query as Record<string, unknown>)
  if (!token || !id) return { caller: guest, stale: false }
  const sql = `SELECT u.ID, u.Role, d.ID AS device, d.Used FROM device d JOIN user u ON u.ID = d.Userid
    WHERE d.Hash = ? AND u.ID = ? AND u.Valid = 1 AND d.Used >= ?`
  const found = store.db.prepare(sql).get(hashOf(String(token)), Number(id), dayBefore(maxIdleDays))
  if (!found) return { caller: guest, stale: true }
  const { Used, ...caller } = found as Caller & { Used: string }
  const today = dayBefore(0)
  if (Used !== today) store.tryWrite(() => tables.devices.update(caller.device, { Used: today }))
  return { caller, stale: false }
}
