import { afterAll, expect, test } from 'vitest'
import { startTestServer } from '../testing/testServer'

const { context, people, call, close } = await startTestServer()
afterAll(close)
const { author, student, stranger } = people

test('an author gives his students what he may play himself, each lesson once', async () => {
  const lesson = (title: string, cid: number) => context.tables.lessons.insert({ Title: title, Cid: cid })
  const [own, foreign] = [lesson('春', author.ID), lesson('秋', stranger.ID)]
  const give = (ids: number, treeid = 0) =>
    call(author, 'selectlesson/insertselectlesson', { body: { ids, userid: student.ID, treeid } })

  expect(await give(foreign)).toMatchObject({ code: 1 })
  expect(await give(own)).toMatchObject({ code: 0 })
  const pid = await call(author, 'user/getusertree', { body: { id: student.ID } })
  const { id: folder } = await call(author, 'sys/insertsys', { body: { pid, title: '一年级' } })
  expect(await give(own, folder)).toMatchObject({ code: 0 })

  const given = await call(student, 'selectlesson/getselectlessons', { body: {} })
  expect(given).toMatchObject([{ Lessonid: own, Ltitle: '春', Treeid: folder }])
  expect(await call(student, 'selectlesson/getselectlessons', { body: { ltitle: '秋' } })).toEqual([])
})
