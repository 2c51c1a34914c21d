import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { createApp } from '../app'
import { callApi } from '../testing/callApi'
import { startTestServer } from '../testing/testServer'
import { done, type Endpoint, everyone, refuse } from './endpoint'
import { signIn } from './credentials'

const server = await startTestServer()
afterAll(server.close)
const { people, address, context } = server
const endpoints: Record<string, Endpoint> = server.endpoints

const counts = { made: 0, refused: 0, signedIn: 0 }
let finish: (() => void) | undefined
endpoints['thing/make'] = { roles: everyone, handler: () => done('', { id: ++counts.made }) }
endpoints['thing/slow'] = {
  roles: everyone,
  handler: async () => {
    await new Promise<void>((resolve) => (finish = resolve))
    return done('', { id: ++counts.made })
  },
}
endpoints['thing/refuse'] = { roles: everyone, handler: () => refuse(`第${++counts.refused}次`) }
endpoints['thing/signin'] = { roles: everyone, handler: () => ({ Token: `secret${++counts.signedIn}` }) }

const { author, stranger, guest } = people
const send = (writekey: string, who = author, endpoint = 'thing/make', request = {}) =>
  callApi(address, who, endpoint, { ...request, query: { writekey } })

test('a write that arrives again gets its first reply; another key, caller or endpoint is another write', async () => {
  const { id } = await send('a')
  const form = { file: new Blob(['春']) }
  expect([await send('a'), await send('a', author, 'thing/make', { form })]).toEqual([done('', { id }), done('', { id })])
  expect([(await send('b')).id, (await send('a', stranger)).id, (await send('a', guest)).id]).toEqual([id + 1, id + 2, id + 3])
  expect((await send('')).id).toBe(id + 4)
  expect((await send('')).id).toBe(id + 5)
})

test('a write that arrives while it runs waits for the same reply, also when it is only asked about', async () => {
  const first = send('slow', author, 'thing/slow')
  await expect.poll(() => finish).toBeDefined()
  const ask = () => callApi(address, author, 'thing/slow', { query: { writekey: 'slow', ask: 1 } })
  const others = [send('slow', author, 'thing/slow'), ask()]
  await send('meanwhile')
  finish!()
  const reply = await first
  expect(await Promise.all([...others, ask()])).toEqual([reply, reply, reply])
  expect(await callApi(address, author, 'thing/slow', { query: { writekey: 'never sent', ask: 1 } })).toMatchObject({ code: 1 })
})

test('a refusal may be another answer next time, and a token is never stored', async () => {
  await send('r', author, 'thing/refuse')
  expect(await send('r', author, 'thing/refuse')).toMatchObject({ msg: '第2次' })
  await send('s', guest, 'thing/signin')
  expect(await send('s', guest, 'thing/signin')).toEqual({ Token: 'secret2' })
  expect(JSON.stringify(context.tables.replies.where({}))).not.toContain('secret')
})

test('after a restart the first reply is still known', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'qelvo-'))
  const start = async () => {
    const { app, ...rest } = createApp({ folder, client: folder })
    return { app, ...rest, address: await app.listen({ port: 0, host: '127.0.0.1' }) }
  }
  let running = await start()
  const ID = running.context.tables.users.insert({ Role: author.Role, Username: 'teacher' })
  const teacher = { ID, Token: signIn(running.context, ID) }
  const insert = () =>
    callApi(running.address, teacher, 'bbs/insertbbs', { body: { content: '怎么读？' }, query: { writekey: 'q' } })
  const first = await insert()
  await running.app.close()
  running = await start()
  expect(await insert()).toEqual(first)
  expect(running.context.tables.bbss.where({})).toHaveLength(1)
  await running.app.close()
  rmSync(folder, { recursive: true })
})
