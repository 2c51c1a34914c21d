import type { ServerContext } from '../db/context'
import { hashOf, signIn, signOutAll } from '../http/credentials'
import { type Call, done, type Endpoints, everyone, members, refused } from '../http/endpoint'
import { hashed, isPassword, openKey } from './password'
import { actsFor } from '../access/users'
import { Throttle } from '../http/throttle'
import { newAccount, usersForReply } from './users'

const shortest = 4
const tooMany = (wait: number) => refused(`尝试次数过多，请${wait}秒后再试！`)

export function accountEndpoints(context: ServerContext): Endpoints {
  const { tables } = context
  const key = openKey(context.folder)
  // A class signs in from one address, each pupil with his own name.
  const [byName, byAddress] = [new Throttle(5), new Throttle(100)]
  // Teachers in a training register from one address too.
  const registrations = new Throttle(50)

  async function login({ body, ip }: Call) {
    const name = String(body.username ?? '').trim()
    // A name may be a megabyte long, and tries are remembered for an hour.
    const pair = hashOf(`${name}\n${ip}`)
    const wait = Math.max(byName.wait(pair), byAddress.wait(ip))
    if (wait) return tooMany(wait)
    // Counted before the slow check, so that many tries at once are no way around it.
    byName.count(pair)
    byAddress.count(ip)
    const stored = tables.users.where({ Username: name, Valid: 1 })[0]?.Password ?? ''
    const right = await isPassword(key.read(body.password), stored)
    // Read anew: it may have been closed, or got another password, while this one was checked.
    const [account] = right ? tables.users.where({ Username: name, Valid: 1, Password: stored }) : []
    if (!account) return refused('用户名或密码错误！')
    byName.forget(pair)
    byAddress.forgive(ip)
    const now = new Date().toISOString()
    tables.users.update(account.ID, { olright: now })
    return { ...usersForReply(context, [{ ...account, Olright: now }])[0], Token: signIn(context, account.ID) }
  }

  /** A device goes on with its sign-in. Lesson files ask when that was last confirmed. */
  function seen({ user }: Call) {
    tables.users.update(user.ID, { olright: new Date().toISOString() })
    return done()
  }

  async function register({ body, ip }: Call) {
    const password = key.read(body.password)
    if (password.length < shortest) return refused('密码不能少于4位！')
    const wait = registrations.wait(ip)
    if (wait) return tooMany(wait)
    registrations.count(ip)
    return newAccount(context, body, { Role: 2, Password: await hashed(password) })
  }

  async function updatePassword({ user, body }: Call) {
    const id = Number(body.id)
    if (!actsFor(context, user, id)) return refused('没有权限！')
    const password = key.read(body.password)
    if (password.length < shortest) return refused('密码不能少于4位！')
    const hash = await hashed(password)
    return context.store.transaction(() => {
      if (!tables.users.update(id, { password: hash })) return refused('用户不存在！')
      signOutAll(context, id, user.device)
      return done()
    })
  }

  return {
    testtoken: { roles: members, handler: seen },
    'sys/getpublickey': { roles: everyone, handler: () => key.publicKey },
    'user/login': { roles: everyone, handler: login },
    'user/logout': { roles: members, handler: ({ user }) => (tables.devices.remove([user.device]), done()) },
    'user/register': { roles: everyone, handler: register },
    'user/updatepassword': { roles: members, handler: updatePassword },
  }
}
