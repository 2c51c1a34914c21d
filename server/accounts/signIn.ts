import type { ServerContext } from '../db/context'
import { hashOf, signIn, signOutAll } from '../http/credentials'
import { type Call, done, type Endpoints, everyone, members, refused } from '../http/endpoint'
import { hashPassword, maxHashThreads, verifyPassword, openKeyPair } from './password'
import { actsFor } from '../access/users'
import { networkOf, Throttle, tooManyTries } from '../http/throttle'
import { limitConcurrency } from '../services/limitConcurrency'
import { createAccount, usersForReply } from './users'
import { minPasswordLength, passwordTooShort, plainName, roles } from '../../records/user'
import type { Body } from '../../records/record'
import { type Keys, text } from '../http/values'
import type { Account } from '../db/tables'

/** A try to sign in: where it comes from, and whether the account was signed in from there before. */
interface Attempt {
  name: string
  network: string
  /** a hash of name and network */
  pair: string
  isKnown: boolean
}
const maxKnownNetworks = 5

export function signInEndpoints(context: ServerContext): Endpoints {
  const { tables } = context
  const key = openKeyPair(context.folder)
  // A class signs in from one address, each pupil with his own name.
  const [byPair, byAddress] = [new Throttle(5), new Throttle(100)]
  /** Guessing one account from many addresses. Its owner waits a minute at most, and not at all where he has signed in before. */
  const byName = new Throttle(20, 1)
  // Teachers in a training register from one address too.
  const registrations = new Throttle(50)
  // Sign-ins wait their turn before the throttles see them, so only wrong tries and the few being checked count.
  const inTurn = limitConcurrency(maxHashThreads)

  type Login = Call<Keys<'username' | 'password'>>
  /** Right sign-ins don't wait behind wrong ones: whoever comes from a network that his account knows is served first. */
  function login(call: Login) {
    const name = plainName(text(call.body.username))
    const network = networkOf(call.ip)
    // A name may be a megabyte long, and tries are remembered for an hour.
    const pair = hashOf(`${name}\n${network}`)
    const isKnown = tables.users.where({ Username: name }).some(({ Networks }) => Networks.split(',').includes(pair))
    return inTurn(() => tryToSignIn(call, { name, network, pair, isKnown }), isKnown)
  }

  async function tryToSignIn({ body }: Login, { name, network, pair, isKnown }: Attempt) {
    const named = hashOf(name)
    const wait = Math.max(byPair.wait(pair), isKnown ? 0 : Math.max(byName.wait(named), byAddress.wait(network)))
    if (wait) return refused(tooManyTries(wait))
    // Counted before the slow check, so that many tries at once are no way around it.
    byPair.count(pair)
    byName.count(named)
    byAddress.count(network)
    const stored = tables.users.where({ Username: name, Valid: 1 })[0]?.Password ?? ''
    const matches = await verifyPassword(key.decryptPassword(body.password), stored)
    // The account is read again: it may have been closed, or got another password, during the check.
    const [account] = matches ? tables.users.where({ Username: name, Valid: 1, Password: stored }) : []
    if (!account) return refused('用户名或密码错误！')
    // His typing errors are taken back too, or those of a whole school would add up.
    const tries = byPair.forget(pair)
    byName.forgive(named, tries)
    byAddress.forgive(network, tries)
    const now = new Date().toISOString()
    const Networks = [...new Set([pair, ...account.Networks.split(',').filter(Boolean)])].slice(0, maxKnownNetworks).join()
    tables.users.update(account.ID, { Olright: now, Networks })
    return { ...usersForReply(context, [{ ...account, Olright: now }])[0], Token: signIn(context, account.ID) }
  }

  /** Records that a device is still signed in. Lesson files need to know when that was last confirmed. */
  function confirmSignIn({ user }: Call) {
    context.store.tryWrite(() => tables.users.update(user.ID, { Olright: new Date().toISOString() }))
    return done()
  }

  async function register({ body, ip }: Call<Body<Account>>) {
    const network = networkOf(ip)
    const wait = registrations.wait(network)
    if (wait) return refused(tooManyTries(wait))
    // Every try counts, because the reply tells a password that can be decrypted from one that can't.
    registrations.count(network)
    const password = key.decryptPassword(body.password)
    if (password.length < minPasswordLength) return refused(passwordTooShort)
    return createAccount(context, body, { Role: roles.author, Password: await hashPassword(password) })
  }

  async function updatePassword({ user, body }: Call<Keys<'id' | 'password'>>) {
    const id = Number(body.id)
    if (!actsFor(context, user, id)) return refused('没有权限！')
    const password = key.decryptPassword(body.password)
    if (password.length < minPasswordLength) return refused(passwordTooShort)
    const hash = await hashPassword(password)
    return context.store.transaction(() => {
      if (!tables.users.update(id, { Password: hash })) return refused('用户不存在！')
      signOutAll(context, id, user.device)
      return done()
    })
  }

  return {
    testtoken: { roles: members, handler: confirmSignIn },
    'sys/getpublickey': { roles: everyone, handler: () => key.publicKey },
    'user/login': { roles: everyone, handler: login },
    'user/logout': { roles: members, handler: ({ user }) => (tables.devices.remove([user.device]), done()) },
    'user/register': { roles: everyone, handler: register },
    'user/updatepassword': { roles: members, handler: updatePassword },
  }
}
