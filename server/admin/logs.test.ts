import { afterAll, expect, test } from 'vitest'
import { startTestServer } from '../testing/testServer'

const server = await startTestServer()
afterAll(server.close)
const { call, context, people } = server
const list = (endpoint: string, body = {}) => call(people.administrator, endpoint, { body })

test('a start of the client is a visit, a lesson played has its title and player', async () => {
  const lid = context.tables.lessons.insert({ Title: '春天' })
  expect(await call(people.student, 'testnet')).toBe('OK')
  await call(people.student, 'log/insertlessonlog', { query: { lid, offline: 0 } })
  await call(undefined, 'log/insertlessonlog', { query: { lid: 123456, offline: 1 } })

  expect(await list('log/getlogs')).toMatchObject([{ Ip: '127.0.0.1', Userid: people.student.ID, Realname: '小明' }])
  expect(await list('log/getlogvs')).toMatchObject([
    { Lid: 123456, Ltitle: '', Offline: 1, Userid: 0, Realname: '' },
    { Lid: lid, Ltitle: '春天', Offline: 0, Userid: people.student.ID },
  ])
  expect(await list('log/getlogvs', { offline: 0, ltitle: '春', adate: null })).toHaveLength(1)
})

test('the visits of guests make place for newer ones, those of members stay', async () => {
  const { logs } = context.tables
  const [guest, member] = [0, people.student.ID].map((Userid) => logs.insert({ Userid }))
  logs.insert({ ID: guest! + 100_000 })
  await call(undefined, 'testnet')
  expect([logs.get(guest!), logs.get(member!)]).toMatchObject([undefined, { Userid: people.student.ID }])
})

test('a row is corrected in part, and may get another ID unless that is taken', async () => {
  const [one, two] = [1, 2].map((lid) => context.tables.logs.insert({ Lid: lid, Played: 1, Ltitle: '春天' }))
  const correct = (body: object) => call(people.administrator, 'log/updatelog', { query: { id0: one! }, body })
  expect(await correct({ id: two, ip: '9.9.9.9' })).toEqual({ code: 1, msg: 'ID已存在！', field: 'ID' })
  expect(context.tables.logs.get(one!)!.Ip).toBe('')
  expect(await correct({ id: '500', ip: '9.9.9.9', userid: '' })).toMatchObject({ code: 0 })
  expect(context.tables.logs.get(500)).toMatchObject({ Ip: '9.9.9.9', Ltitle: '春天', Played: 1, Userid: 0 })
})
