import { feeKinds, lessonTypes } from '../../records/lesson'
import { largestShare, reservedBytes } from '../../records/limits'
import { afterAll, expect, test, vi } from 'vitest'
import { newItem, newLesson } from '../lessons/itemTree'
import { firstStart } from '../seed'
import { startTestServer } from '../testing/testServer'
import { missingSpace, takeSpaceForWork } from './freeSpace'
import { senderOf, workFor } from './turns'

const disk = vi.hoisted(() => ({ free: Infinity }))
vi.mock('node:fs', async (original) => ({
  ...(await original<typeof import('node:fs')>()),
  statfsSync: () => ({ bavail: disk.free, bsize: 1 }),
}))
const { call, context, people, close } = await startTestServer()
afterAll(close)

test('while little space is free, uploads are refused, and everybody can still save what he did', async () => {
  const file = new Blob(['<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 4 4"/>'])
  const upload = (more: Blob[] = []) =>
    call(people.author, 'pic/uploadpictures', { form: { userid: 1, file: new Blob([file, ...more]) } })
  const Lessonid = context.tables.lessons.insert({ Cid: people.author.ID, Type: lessonTypes.combined })
  const save = (result: string, shown = '') =>
    call(people.author, 'lesson/insertresult', { body: { lessonid: Lessonid, result, shown } })

  expect(await upload()).toMatchObject({ code: 0 })
  disk.free = reservedBytes + 2 ** 20
  expect(await upload()).toMatchObject({ code: 0 })
  const refusal = { code: 1, msg: expect.stringContaining('空间快满了') }
  expect(await upload([new Blob([' '.repeat(2 * 2 ** 20)])])).toMatchObject(refusal)
  disk.free = reservedBytes - 1
  expect(await upload()).toMatchObject(refusal)

  disk.free = 2 ** 20
  const questions = '春'.repeat(4000)
  for (let i = 0; i < 5; i++) expect(await save(questions, questions)).toMatchObject({ code: 0 })
  expect(await save('x'.repeat(disk.free))).toMatchObject({ code: 0 })
})

test('nobody fills more than his share of what is kept for learning records', () => {
  const { strangerStudent, student } = people
  const record = 0.6 * reservedBytes * largestShare
  const save = (ID: number) => workFor(senderOf(ID), () => takeSpaceForWork(context, record))
  disk.free = 0
  save(strangerStudent.ID)
  expect(() => save(strangerStudent.ID)).toThrow('今天存的')
  save(student.ID)
  disk.free = Infinity
  save(strangerStudent.ID)
})

test('lessons too are copied only while there is room, each person’s within his share, and are deleted in any case', async () => {
  const { author, stranger } = people
  const lesson = newLesson(context, { ...author, device: 0 }, { Feeid: feeKinds.public })
  context.store.transaction(() => {
    for (let i = 0; i < 300; i++) newItem(context, { ...author, device: 0 }, { Lid: lesson, Title: '字'.repeat(1000) })
  })
  const copy = (who: typeof author) => call(who, 'lesson/copylesson', { body: [lesson], query: { tid: 0 } })
  disk.free = reservedBytes - 1
  expect(await copy(author)).toMatchObject({ code: 1, msg: expect.stringContaining('空间快满了') })
  disk.free = reservedBytes + 20 * 2 ** 20
  expect([await copy(author), await copy(author)]).toMatchObject([
    { code: 0 },
    { code: 1, msg: expect.stringContaining('今天存的') },
  ])
  expect(await copy(stranger)).toMatchObject({ code: 0 })
  disk.free = 0
  expect(await call(author, 'lesson/deletelessons', { body: [lesson] })).toMatchObject({ code: 0 })
})

test('a first start needs no more space than it uses, and says what uploads need', async () => {
  disk.free = reservedBytes - 1
  context.tables.users.remove([people.administrator.ID])
  expect(await firstStart(context)).toBeTruthy()
  expect(missingSpace(context)).toEqual([expect.stringContaining('2 GB')])
})
