import { afterAll, expect, test } from 'vitest'
import { lessonTypes } from '../../records/lesson'
import { stepSettings } from '../../records/lessonstep'
import { startTestServer } from '../testing/testServer'

const { context, people, call, close } = await startTestServer()
afterAll(close)
const { author, student, stranger, strangerStudent } = people
const newLesson = (Cid = author.ID, Type: number = lessonTypes.steps) => context.tables.lessons.insert({ Cid, Type })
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

const only = (...steps: number[]) =>
  Object.fromEntries(
    stepSettings
      .filter((each) => each.startsWith('Step'))
      .map((each) => [each.toLowerCase(), +steps.includes(Number(each.slice(4)))]),
  )

test("steps that leave nothing of a lesson's own give way to the lesson's, and its last one can't be switched off", async () => {
  const userid = student.ID
  const lessonid = newLesson(author.ID, lessonTypes.fillIn)
  await call(author, 'selectlesson/insertselectlesson', { body: { ids: lessonid, userid } })
  const runs = () => call(student, 'lessonstep/getrunlessonstep', { body: { lessonid } })
  await update({ userid: 0, lessonid, skipable: 0 })
  await update({ userid, lessonid: 0, ...only(4, 8) })
  expect(await runs()).toMatchObject({ Skipable: 0, Step9: 1 })

  await update({ userid: 0, lessonid, step1: 0 })
  expect(await update({ userid: 0, lessonid, step9: 0 })).toMatchObject({ code: 1, field: 'steps' })
  expect(await runs()).toMatchObject({ Step1: 0, Step9: 1 })
})

test('steps that ask for answers are nothing to do in a lesson that has none', async () => {
  const lessonid = newLesson()
  await call(author, 'selectlesson/insertselectlesson', { body: { ids: lessonid, userid: student.ID } })
  await update({ userid: student.ID, lessonid, ...only(3, 4, 8) })
  const runs = () => call(student, 'lessonstep/getrunlessonstep', { body: { lessonid } })
  const Pid = context.tables.items.insert({ Lid: lessonid })
  expect(await runs()).toMatchObject({ Step1: 1, Step2: 1 })
  context.tables.items.insert({ Lid: lessonid, Pid })
  expect(await runs()).toMatchObject({ Step1: 0, Step2: 0, Step4: 1 })
})

test('new settings start from what holds, and change nothing until they are saved', async () => {
  const userid = strangerStudent.ID
  const lessonid = newLesson(stranger.ID)
  const send = (endpoint: 'getrunlessonstep' | 'getlessonstep' | 'insertlessonstep' | 'updatelessonstep', body: object) =>
    call(stranger, `lessonstep/${endpoint}`, { body: { userid, lessonid, ...body } })
  await send('updatelessonstep', { userid: 0, ...only(1, 4), skipable: 0 })
  await send('insertlessonstep', {})
  expect(await send('getlessonstep', {})).toMatchObject({ Step1: 1, Step2: 0, Skipable: 0 })
  await send('insertlessonstep', { lessonid: 0 })
  expect(await send('getrunlessonstep', {})).toMatchObject({ Step2: 0, Skipable: 0 })
  await send('updatelessonstep', { lessonid: 0 })
  expect(await send('getrunlessonstep', {})).toMatchObject({ Step2: 1, Skipable: 1 })
})
