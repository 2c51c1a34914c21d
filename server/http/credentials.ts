import { createHash, randomBytes } from 'node:crypto'
import type { FastifyRequest } from 'fastify'
import type { ServerContext } from '../db/context'
import type { Caller } from './endpoint'
import { roles } from '../../records/user'

export const hashOf = (text: string) => createHash('sha256').update(text).digest('hex')

/**
 * A sign-in ends when it wasn't used on so many of the server's days. These are counted by the days on which anybody used it, since
 * a clock that is wrong for an hour would otherwise sign everybody out.
 */
const maxIdleDays = 180

/** Returns today's number and date. */
function today({ store }: ServerContext) {
  const Used = new Date().toISOString().slice(0, 10)
  const last = store.db.prepare('SELECT Day, Used FROM device ORDER BY Day DESC LIMIT 1').get() as
    { Day: number; Used: string } | undefined
  return { Used, Day: (last?.Day ?? 0) + Number(last?.Used !== Used) }
}

/** Signs a device in and returns its token. */
export function signIn(context: ServerContext, userid: number): string {
  const { store, tables } = context
  const { Used, Day } = today(context)
  store.db.prepare('DELETE FROM device WHERE Day < ?').run(Day - maxIdleDays)
  const token = randomBytes(32).toString('base64url')
  tables.devices.insert({ Userid: userid, Hash: hashOf(token), Cdate: new Date().toISOString(), Used, Day })
  return token
}

/** Signs an account out on every device except one. */
export const signOutAll = ({ store }: ServerContext, userid: number, exceptDevice = 0) =>
  store.db.prepare('DELETE FROM device WHERE Userid = ? AND ID <> ?').run(userid, exceptDevice)

export const guest: Caller = { ID: 0, Role: roles.guest, device: 0 }

/** Identifies the sender by `Token` and `ID`, from the headers or else the query. He is a guest unless both match a device. */
export function authenticate(
  context: ServerContext,
  request: FastifyRequest,
): { caller: Caller; /** the token is no longer valid */ stale: boolean } {
  const { store, tables } = context
  const { token, id } = request.headers.token ? request.headers : (request.query as Record<string, unknown>)
  if (!token || !id) return { caller: guest, stale: false }
  const sql = `SELECT u.ID, u.Role, d.ID AS device, d.Used FROM device d JOIN user u ON u.ID = d.Userid
    WHERE d.Hash = ? AND u.ID = ? AND u.Valid = 1`
  const found = store.db.prepare(sql).get(hashOf(String(token)), Number(id))
  if (!found) return { caller: guest, stale: true }
  const { Used, ...caller } = found as Caller & { Used: string }
  if (Used !== new Date().toISOString().slice(0, 10)) store.tryWrite(() => tables.devices.update(caller.device, today(context)))
  return { caller, stale: false }
}
