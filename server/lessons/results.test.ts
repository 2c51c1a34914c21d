import { readdirSync } from 'node:fs'
import { afterAll, expect, test } from 'vitest'
import { lessonRoot } from '../../records/folders'
import { uses } from '../../records/item0'
import { feeKinds, lessonTypes } from '../../records/lesson'
import { mediaFolder } from '../media/files'
import { startTestServer } from '../testing/testServer'
import { newLesson } from './itemTree'

const { address, context, people, call, close } = await startTestServer()
afterAll(close)
const { author } = people
const { results } = context.tables
const lessonid = newLesson(context, { ...author, device: 0 }, { Title: '春', Type: lessonTypes.combined })

const recording = (text: string) => JSON.stringify([{ id: 1, c: 1, t: 2, sf: `data:audio/wav;base64,${btoa(text)}`, wf: '' }])
const save = (text: string, title = '', opened: object = {}) =>
  call(author, 'lesson/insertresult', { body: { lessonid, title, result: recording(text), ...opened } })
const read = (id?: number) => call(author, 'lesson/getresults', { body: { lessonid, id } })
const files = () => readdirSync(mediaFolder(context.folder))
const textsInDatabase = () => results.where({}).map(({ Result }) => Result)

test('what a child said is a private file, which comes back with its record and goes with it', async () => {
  const { id } = await save('one', '一')
  const { id: second } = await save('two')
  expect(await read(id)).toMatchObject([
    { ID: second, Result: '' },
    { ID: id, Title: '一', Ltitle: '春', Result: recording('one') },
  ])
  expect((await read()).map(({ Result }: { Result: string }) => Result)).toEqual([recording('two'), recording('one')])
  expect(textsInDatabase()).toEqual(['', ''])
  expect(files()).toHaveLength(2)
  for (const name of files()) expect((await fetch(`${address}/Pictures/${name}`)).status).toBe(404)

  const [opened] = (await read(id)).slice(-1)
  expect(await save('three', '一', { id, cdate: opened.Cdate })).toMatchObject({ id })
  await expect.poll(files).toHaveLength(2)
  expect((await read(id)).find(({ ID }: { ID: number }) => ID === id)).toMatchObject({ Result: recording('three') })
  await call(author, 'lesson/deleteresults', { body: [id, second] })
  await expect.poll(files).toEqual([])
})

test('questions that a class has before it are stored once, and stay as long as any record has them', async () => {
  const shown = JSON.stringify([{ Title: '哪一张图是花？'.repeat(1000) }])
  const [first, second] = [await save('one', '一', { shown }), await save('two', '二', { shown })]
  expect(files()).toHaveLength(3)
  expect(results.where({}).map(({ Shown }) => Shown)).toEqual(['', ''])
  await call(author, 'lesson/deleteresults', { body: [first.id] })
  await expect.poll(files).toHaveLength(2)
  expect(await read()).toMatchObject([{ ID: second.id, Shown: shown }])
  const file = await call(author, 'lesson/downloadlesson', { body: [lessonid], query: { rst: 1 } })
  expect(JSON.parse(file)[0].results).toMatchObject([{ Shown: shown }])
  await call(author, 'lesson/deleteresults', { body: [second.id] })
  await expect.poll(files).toEqual([])
})

test('a save replaces only the own record that it went on with, as long as no other device has changed that', async () => {
  const first = await save('tablet', '春')
  const second = await save('phone', '春')
  expect([first.title, second.title]).toEqual(['春', '春（2）'])
  const opened = { id: first.id, cdate: first.cdate }
  await new Promise((resolve) => setTimeout(resolve, 2))
  expect(await save('tablet again', '春', opened)).toMatchObject({ id: first.id, title: '春' })
  expect(await save('an older state', '春', opened)).toMatchObject({ title: '春（3）' })
  results.updateWhere({ ID: second.id }, { Userid: people.student.ID })
  expect(await save('corrected', '春（2）', { id: second.id, cdate: second.cdate })).not.toMatchObject({ id: second.id })
  results.remove(results.ids({}))
})

test('work whose save got no answer replaces what that has stored, unless another device has changed it since', async () => {
  const work = { savekey: 'work' }
  const first = await save('one stroke', '春', work)
  const second = await save('two strokes', '12月1日 08:01', work)
  expect(second).toMatchObject({ id: first.id, title: '春' })
  expect(await save('phone', '春', { id: first.id, cdate: second.cdate, savekey: 'phone' })).toMatchObject({ id: first.id })
  expect(await save('three strokes', '春', work)).toMatchObject({ title: '春（2）' })
  results.remove(results.ids({}))
})

test('what a child did is kept after the lesson was taken back, and he can look at it; one that he never had stays closed', async () => {
  const { student, strangerStudent } = people
  const [first, second] = [1, 2].map((Seq) => context.tables.items.insert({ Lid: lessonid, Title: `第${Seq}页`, Seq }))
  const assignment = { body: { ids: lessonid, userid: student.ID } }
  await call(author, 'selectlesson/insertselectlesson', assignment)
  const [row] = context.tables.selectlessons.ids({ Userid: student.ID, Lessonid: lessonid })
  await call(author, 'selectlesson/updateselectlesson', { body: { itemids: String(second) }, query: { id0: row! } })
  await call(student, 'lesson/getlesson', { body: { id: lessonid } })
  const saveAs = (who: typeof student) => call(who, 'lesson/insertresult', { body: { lessonid, title: '春', result: '{}' } })
  await saveAs(student)

  await call(author, 'selectlesson/deleteselectlessons', { body: [row] })
  expect(await call(student, 'lesson/getlesson', { body: { id: lessonid } })).toMatchObject({ code: 1 })
  const review = () => call(student, 'lesson/getresultlesson', { body: { userid: student.ID, lessonid } })
  expect((await review()).itemvs).toMatchObject([{ ID: first, Title: '' }])
  expect(await saveAs(student)).toMatchObject({ code: 0 })
  expect((await review()).itemvs).toHaveLength(1)
  expect(await saveAs(strangerStudent)).toMatchObject({ code: 1 })

  const other = newLesson(context, { ...author, device: 0 }, { Title: '夏', Type: lessonTypes.combined })
  await call(author, 'lesson/deletelessons', { body: [other] })
  const toDeleted = { body: { lessonid: other, result: '{}' } }
  expect(await call(student, 'lesson/insertresult', toDeleted)).toMatchObject({ code: 1, isGone: true })
  results.remove(results.ids({}))
})

test('whoever has paid for a lesson keeps his records after its year, and no way leads to its pages any more', async () => {
  const { administrator, stranger } = people
  const id = newLesson(context, { ...administrator, device: 0 }, { Classify: lessonRoot, Feeid: feeKinds.charged })
  const page = context.tables.items.insert({ Lid: id, Title: 'secret' })
  const area = context.tables.items.insert({ Lid: id, Pid: page, Title: 'secret', Static: uses.hand, Left0: 33 })
  const payment = context.tables.pays.insert({ Userid: stranger.ID, Lessonid: id, Tdate: '2999-01-01T00:00:00.000Z' })
  const replies = async () => {
    const sent = { review: { userid: stranger.ID, lessonid: id }, lid: { lid: id } }
    return [
      await call(stranger, 'lesson/getlesson', { body: { id } }),
      await call(stranger, 'lesson/getresultlesson', { body: sent.review }),
      await call(stranger, 'lesson/getitems', { body: sent.lid }),
      await call(stranger, 'lesson/getlessonitemtitles', { body: sent.lid }),
      await call(stranger, 'lesson/getlessonitem0titles', { body: sent.lid }),
      await call(stranger, 'lesson/getlessonitems', { query: sent.lid }),
      await call(stranger, 'lesson/downloadlesson', { body: [id] }),
      await call(stranger, 'lesson/downloaditem', { body: [page] }),
      await call(stranger, 'lesson/downloaditem0', { body: [area] }),
    ]
  }
  const withPages = async () => (await replies()).filter((reply) => JSON.stringify(reply).includes('secret')).length
  expect(await withPages()).toBe(9)
  await call(stranger, 'lesson/insertresult', { body: { lessonid: id, result: '{}', shown: '{"words":{}}' } })
  context.tables.pays.update(payment, { Tdate: '2001-01-01T00:00:00.000Z' })
  expect(await withPages()).toBe(0)
  const [, review] = await replies()
  expect(review.itemvs).toMatchObject([{ ID: page, itemvhands: [{ ID: area, Left0: 33 }] }])
  results.remove(results.ids({}))
})

test("a lesson file has the records of the student that it is made for, if they are the teacher's to read", async () => {
  results.insert({ Userid: people.student.ID, Lessonid: lessonid, Title: '小明', Result: '{}' })
  const file = (userid: number) => call(author, 'lesson/downloadlesson', { body: [lessonid], query: { rst: 1, userid } })
  expect(JSON.parse(await file(people.student.ID))[0].results).toMatchObject([{ Title: '小明' }])
  expect(await file(people.strangerStudent.ID)).toMatchObject({ code: 1 })
  results.remove(results.ids({}))
})
