import { afterAll, expect, test } from 'vitest'
import { lessonRoot } from '../../records/folders'
import { feeKinds } from '../../records/lesson'
import { newLesson } from '../lessons/itemTree'
import { startTestServer } from '../testing/testServer'

const { context, people, call, close } = await startTestServer()
afterAll(close)
const { administrator, author, student } = people
const { lessons, pays } = context.tables

const platformLesson = () => newLesson(context, { ...administrator, device: 0 }, { Classify: lessonRoot })
const give = (giver: typeof author, ids: number, userid: number) =>
  call(giver, 'selectlesson/insertselectlesson', { body: { ids, userid } })

async function allowed(id: number) {
  const replies = {
    play: await call(author, 'lesson/getlesson', { body: { id } }),
    study: await call(student, 'lesson/getlesson', { body: { id } }),
    give: await give(author, id, student.ID),
    copy: await call(author, 'lesson/copylesson', { body: [id], query: { tid: 0 } }),
    download: await call(author, 'lesson/downloadlesson', { body: [id] }),
  }
  return Object.entries(replies)
    .flatMap(([action, reply]) => (reply.code ? [] : action))
    .join(' ')
}

test.each([
  ['stays free', {}, '', 'play study give copy download'],
  ['becomes private', { Classify: 0 }, '', ''],
  ['becomes charged', { Feeid: feeKinds.charged }, '', 'play study give'],
  ['becomes premium', { Feeid: feeKinds.premium }, '', ''],
  ['becomes premium and is bought', { Feeid: feeKinds.premium }, '2999', 'play study give copy download'],
  ['becomes premium and its purchase ends', { Feeid: feeKinds.premium }, '2001', ''],
])('a favourite and assigned lesson %s', async (_, change, Tdate, expected) => {
  const id = platformLesson()
  for (const { ID } of [author, student]) await give(author, id, ID)
  lessons.update(id, change)
  if (Tdate) pays.insert({ Userid: author.ID, Lessonid: id, Tdate: `${Tdate}-01-01T00:00:00.000Z` })
  expect(await allowed(id)).toBe(expected)
})

test('a premium lesson that an administrator assigns is played, and goes no further', async () => {
  const id = platformLesson()
  lessons.update(id, { Feeid: feeKinds.premium })
  await give(administrator, id, student.ID)
  expect(await allowed(id)).toBe('play study')
})
