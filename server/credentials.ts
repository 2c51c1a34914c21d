import { createHash, randomBytes } from 'node:crypto'
import type { FastifyRequest } from 'fastify'
import type { House } from './app'
import { type Asker, type Call, done, type Endpoints, everyone, members, refused } from './endpoint'
import { hashed, isPassword, openKey } from './password'
import { actsFor } from './people'
import { Throttle } from './throttle'
import { faultOf, newAccount, shownUser } from './users'

/** A device that is signed in. Only the hash of its token is kept. */
const device = { ID: 0, Userid: 0, Hash: '', Cdate: null as string | null }
const devicesOf = ({ store }: House) => store.table('device', device, ['Hash', 'Userid'])

const hashOf = (token: string) => createHash('sha256').update(token).digest('hex')

/** Signs a device in; answers its token. */
export function signIn(house: House, userid: number): string {
  const token = randomBytes(32).toString('base64url')
  devicesOf(house).insert({ userid, hash: hashOf(token), cdate: new Date().toISOString() })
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

const shortest = 4

export function accountEndpoints(house: House): Endpoints {
  const { tables } = house
  const devices = devicesOf(house)
  const key = openKey(house.folder)
  // A class signs in from one address, each pupil with his own name.
  const [byName, byAddress] = [new Throttle(5), new Throttle(100)]

  async function login({ body, ip }: Call) {
    const name = String(body.username ?? '').trim()
    const pair = `${name}\n${ip}`
    const wait = Math.max(byName.wait(pair), byAddress.wait(ip))
    if (wait) return refused(`尝试次数过多，请${wait}秒后再试！`)
    // Counted before the slow check, so that many tries at once are no way around it.
    byName.fail(pair)
    byAddress.fail(ip)
    const account = tables.users.where({ Username: name, Valid: 1 })[0]
    if (!(await isPassword(key.read(body.password), account?.Password)) || !account) return refused('用户名或密码错误！')
    byName.forget(pair)
    const now = new Date().toISOString()
    tables.users.update(account.ID, { olright: now })
    return { ...shownUser(house, account), Olright: now, Token: signIn(house, account.ID) }
  }

  async function register({ body }: Call) {
    const password = key.read(body.password)
    const fault = faultOf(house, body) ?? (password.length < shortest ? '密码不能少于4位！' : undefined)
    if (fault) return refused(fault)
    const hash = await hashed(password)
    return house.store.whole(() => newAccount(house, { ...body, pid: 0 }, { Role: 2, Password: hash }))
  }

  async function updatePassword({ user, body }: Call) {
    const id = Number(body.id)
    if (!actsFor(house, user, id)) return refused('没有权限！')
    const password = key.read(body.password)
    if (password.length < shortest) return refused('密码不能少于4位！')
    const hash = await hashed(password)
    return house.store.whole(() => {
      if (!tables.users.update(id, { password: hash })) return refused('用户不存在！')
      signOutAll(house, id, user.device)
      return done()
    })
  }

  return {
    testnet: { roles: everyone, answer: () => 'OK' },
    testtoken: { roles: members, answer: () => done() },
    'sys/getpublickey': { roles: everyone, answer: () => key.publicKey },
    'user/login': { roles: everyone, answer: login },
    'user/logout': { roles: members, answer: ({ user }) => (devices.remove([user.device]), done()) },
    'user/register': { roles: everyone, answer: register },
    'user/updatepassword': { roles: members, answer: updatePassword },
  }
}
