import { afterAll, expect, test } from 'vitest'
import { startTestServer } from '../testing/testServer'

const { context, people, call, close } = await startTestServer()
afterAll(close)
const { author, student, stranger } = people
const newLesson = (Cid = author.ID) => context.tables.lessons.insert({ Cid })
const update = (body: object, id0 = 0) => call(author, 'lessonstep/updatelessonstep', { body, query: { id0 } })

test("a student plays by his steps for the lesson, else his for all lessons, else the lesson's, else the defaults", async () => {
  const lessonid = newLesson()
  await call(author, 'selectlesson/insertselectlesson', { body: { ids: lessonid, userid: student.ID } })
  const staytime = async () => (await call(student, 'lessonstep/getrunlessonstep', { body: { lessonid } })).Staytime
  expect(await staytime()).toBe(3)
  for (const body of [
    { userid: 0, lessonid, staytime: 4 },
    { userid: student.ID, lessonid: 0, staytime: 5 },
    { userid: student.ID, lessonid, staytime: 6 },
  ]) {
    await update(body)
    expect(await staytime()).toBe(body.staytime)
  }
})

test("a batch writes each lesson's own record, whatever `id0` names", async () => {
  const [first, second] = [newLesson(), newLesson()]
  const read = (lessonid: number) => call(author, 'lessonstep/getlessonstep', { body: { userid: 0, lessonid } })
  const { id } = await call(author, 'lessonstep/insertlessonstep', { body: { userid: 0, lessonid: first } })
  expect(await read(second)).toBe(0)

  await update({ userid: 0, lessonid: second, repeat2: 7 }, id)
  expect([await read(first), await read(second)]).toMatchObject([{ Repeat2: 3 }, { Repeat2: 7 }])
  expect(await update({ userid: 0, lessonid: newLesson(stranger.ID) }, id)).toMatchObject({ code: 1 })
  expect(await update({ id, repeat2: 0 }, id)).toMatchObject({ code: 1 })
})
