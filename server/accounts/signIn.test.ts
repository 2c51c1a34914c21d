import { readFileSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'
import { encryptPassword, startTestServer } from '../testing/testServer'
import { roles } from '../../records/user'
import { hashPassword } from './password'

const server = await startTestServer()
afterAll(server.close)
const { call, context, people } = server
const key = await call(undefined, 'sys/getpublickey')

const signIn = (username: string, password: string) =>
  call(undefined, 'user/login', { body: { username, password: encryptPassword(key, password) } })
/** Signs in from a browser of this name. */
async function signInFrom(browser: string, username: string, password: string) {
  const headers = { 'Content-Type': 'application/json', Cookie: `browser=${browser.padStart(22, '-')}` }
  const body = JSON.stringify({ username, password: encryptPassword(key, password) })
  return (await fetch(`${server.address}/user/login`, { method: 'POST', headers, body })).json()
}
const register = (username: string, password = '1234') =>
  call(undefined, 'user/register', {
    body: { username, realname: '王老师', role: 1, aipic: 9, password: encryptPassword(key, password) },
  })

test('whoever registers is an author and signs in on several devices, until he signs out of one', async () => {
  expect(await register(' teacher ')).toMatchObject({ code: 0 })
  expect(await register('teacher')).toEqual({ code: 1, msg: '用户名已存在！', field: 'Username' })
  // Names that differ in an invisible character are one name.
  expect(await register('tea\u200bcher')).toMatchObject({ code: 1, field: 'Username' })
  expect(await register('short', '123 ')).toEqual({ code: 1, msg: '密码不能少于4位！' })

  const desk = await signIn('teacher', '1234')
  const phone = await signIn('teacher\ufeff', ' 1234 ')
  expect(desk).toMatchObject({ Username: 'teacher', Role: roles.author, Aipic: 0, Olright: expect.stringContaining('T') })
  expect(Object.keys(desk)).not.toContain('Password')

  expect(await call(desk, 'user/logout')).toMatchObject({ code: 0 })
  expect(await call(desk, 'testtoken')).toEqual({ code: 1, msg: '原登录已失效，请重新登录！' })
  expect(await call(phone, 'testtoken')).toMatchObject({ code: 0 })
})

test('a new password ends every other sign-in, a closed account all of them', async () => {
  await register('parent')
  const [here, there] = [await signIn('parent', '1234'), await signIn('parent', '1234')]
  const change = { id: here.ID, password: encryptPassword(key, '5678') }
  expect(await call(here, 'user/updatepassword', { body: change })).toMatchObject({ code: 0 })
  expect(await call(here, 'testtoken')).toMatchObject({ code: 0 })
  expect(await call(there, 'testtoken')).toMatchObject({ code: 1 })
  expect(await signIn('parent', '1234')).toMatchObject({ code: 1 })

  await call(people.administrator, 'user/unregisteruser', { body: { id: here.ID } })
  expect(await call(here, 'testtoken')).toMatchObject({ code: 1 })
  expect(await signIn('parent', '5678')).toMatchObject({ code: 1 })
  await call(people.administrator, 'user/reregisteruser', { body: { id: here.ID } })
  expect(await signIn('parent', '5678')).toMatchObject({ ID: here.ID })
})

test('every failure to sign in gets the same handler, and after some of them there is a wait', async () => {
  await register('careful')
  const tries = [
    { username: 'careful', password: encryptPassword(key, 'wrong') },
    { username: 'careful', password: 'no cipher' },
    { username: 'careful', password: Buffer.alloc(256, 1).toString('base64') },
    { username: 'careful' },
    { username: 'nobody', password: encryptPassword(key, '1234') },
    { username: people.author.ID, password: encryptPassword(key, '') },
  ]
  for (const body of tries) expect(await call(undefined, 'user/login', { body })).toEqual({ code: 1, msg: '用户名或密码错误！' })
  await signIn('careful', 'wrong')
  expect((await signIn('careful', '1234')).msg).toMatch(/^尝试次数过多，请\d+秒后再试！$/)
})

test('guessing one account from many addresses slows down, and its owner signs in with a browser that did before', async () => {
  await register('guessed')
  const from = (ip: string, password: string, cookie = '') => {
    const headers = { 'Content-Type': 'application/json', 'X-Forwarded-For': ip, Cookie: cookie }
    const body = JSON.stringify({ username: 'guessed', password: encryptPassword(key, password) })
    return fetch(`${server.address}/user/login`, { method: 'POST', headers, body })
  }
  const [browser] = (await from('10.0.0.1', 'wrong')).headers.get('set-cookie')!.split(';')
  const known = await from('10.0.0.1', '1234', browser)
  expect(known.headers.get('set-cookie')).toBeNull()
  expect(await known.json()).toHaveProperty('Token')
  for (let i = 0; i < 20; i++) await from(`10.1.0.${i}`, 'wrong')
  expect(await (await from('10.2.0.1', '1234')).json()).toMatchObject({ msg: expect.stringContaining('尝试次数过多') })
  expect(await (await from('10.3.0.1', '1234', browser)).json()).toHaveProperty('Token')
})

test('nobody waits behind the many tries of a script', async () => {
  await register('in a hurry')
  let answered = 0
  const guesses = Array.from({ length: 20 }, (_, i) => signIn(`guess${i}`, 'wrong').then(() => answered++))
  await guesses[0]
  expect(await signInFrom('desk', 'in a hurry', '1234')).toHaveProperty('Token')
  expect(answered).toBeLessThan(15)
  await Promise.all(guesses)
})

test('a sign-in ends when nobody has used it for half a year', async () => {
  const { ID } = people.strangerStudent
  const device = context.tables.devices.where({ Userid: ID }, 'ID')[0]!.ID
  const usedAgo = async (days: number) => {
    context.tables.devices.update(device, { Used: new Date(Date.now() - days * 86_400_000).toISOString().slice(0, 10) })
    return (await call(people.strangerStudent, 'testtoken')).code
  }
  // Each use begins the time anew.
  expect([await usedAgo(170), await usedAgo(0), await usedAgo(190)]).toEqual([0, 0, 1])
})

test('credentials travel in headers or in the address, and count only together', async () => {
  const { ID, Token } = people.author
  const query = { token: Token!, id: ID }
  expect(await call(undefined, 'testtoken', { query })).toMatchObject({ code: 0 })
  expect(await call(undefined, 'testtoken', { query: { token: Token! } })).toEqual({ code: 1, msg: '没有权限！' })
  expect(await call({ ID: people.administrator.ID, Token }, 'testtoken')).toMatchObject({ code: 1 })
})

test('the store holds neither passwords nor tokens, and the key is for the server alone', async () => {
  await register('secretive', 'open sesame')
  const { Token } = await signIn('secretive', 'open sesame')
  context.store.db.pragma('wal_checkpoint(TRUNCATE)')
  const kept = readFileSync(join(context.folder, 'qelvo.sqlite'), 'latin1')
  expect(kept).toContain('secretive')
  expect(kept).not.toContain('open sesame')
  expect(kept).not.toContain(Token)
  expect(statSync(join(context.folder, 'key.pem')).mode & 0o777).toBe(0o600)
})

test('nobody fills the store with accounts from one address', async () => {
  const made = await Promise.all(Array.from({ length: 401 }, (_, i) => register(`many${i}`, '')))
  expect(made.map(({ msg }) => msg)).toContainEqual(expect.stringMatching(/^尝试次数过多，请\d+秒后再试！$/))
})

test(
  'a whole school signs in from one address at once, also after a guesser there has used up its tries',
  { timeout: 240_000 },
  async () => {
    const Password = await hashPassword('1234')
    const names = Array.from({ length: 110 }, (_, n) => `pupil${n}`)
    for (const [n, Username] of names.entries())
      context.tables.users.insert({ Username, Password, Role: n ? roles.student : roles.author })
    const signInAll = (password: string) => Promise.all(names.map((name) => signInFrom(password + name, name, password)))
    const tooMany = expect.stringContaining('尝试次数过多')
    expect((await signInAll('wrong')).at(-1)).toMatchObject({ msg: tooMany })
    // An account in use stays protected from somebody who tries one password at all of them.
    context.tables.users.insert({ Username: 'in use', Password, Role: roles.student, Olright: new Date().toISOString() })
    expect(await signInFrom('new', 'in use', '1234')).toMatchObject({ msg: tooMany })
    expect((await signInAll('1234')).filter(({ Token }) => !Token)).toEqual([])
    // Its owner gets in on the tablet that another child has had before.
    expect(await signInFrom('1234pupil1', 'in use', '1234')).toHaveProperty('Token')
  },
)

test('a store that takes no writes signs nobody out', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  context.store.db.pragma('query_only = 1')
  const replies = [await call(people.author, 'testnet'), await call(people.author, 'testtoken')]
  context.store.db.pragma('query_only = 0')
  expect(replies).toMatchObject(['OK', { code: 0 }])
})
