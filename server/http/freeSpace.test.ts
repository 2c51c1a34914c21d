import { lessonTypes } from '../../records/lesson'
import { reservedBytes, reservedBytesPerUser } from '../../records/limits'
import { afterAll, expect, test, vi } from 'vitest'
import { firstStart } from '../seed'
import { startTestServer } from '../testing/testServer'
import { missingSpace } from './freeSpace'

const disk = vi.hoisted(() => ({ free: Infinity }))
vi.mock('node:fs/promises', async (original) => ({
  ...(await original<typeof import('node:fs/promises')>()),
  statfs: async () => ({ bavail: disk.free, bsize: 1 }),
}))
const { call, context, people, close } = await startTestServer()
afterAll(close)

test('while little space is free, uploads are refused, and everybody can still save what he did', async () => {
  const file = new Blob(['<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 4 4"/>'])
  const upload = (more: Blob[] = []) =>
    call(people.author, 'pic/uploadpictures', { form: { userid: 1, file: new Blob([file, ...more]) } })
  const Lessonid = context.tables.lessons.insert({ Cid: people.author.ID, Type: lessonTypes.combined })
  const save = (result: string) => call(people.author, 'lesson/insertresult', { body: { lessonid: Lessonid, result } })

  expect(await upload()).toMatchObject({ code: 0 })
  disk.free = reservedBytes + 2 ** 20
  expect(await upload()).toMatchObject({ code: 0 })
  const refusal = { code: 1, msg: expect.stringContaining('空间快满了') }
  expect(await upload([new Blob([' '.repeat(2 * 2 ** 20)])])).toMatchObject(refusal)
  disk.free = reservedBytes - 1
  expect(await upload()).toMatchObject(refusal)

  expect(await save('画')).toMatchObject({ code: 0 })
  const half = 'x'.repeat(reservedBytesPerUser / 2)
  expect([await save(half), await save(half)]).toMatchObject([{ code: 0 }, refusal])
  disk.free = Infinity
  expect(await save(half)).toMatchObject({ code: 0 })
})

test('a first start needs no more space than it uses, and says what uploads need', async () => {
  disk.free = reservedBytes - 1
  context.tables.users.remove([people.administrator.ID])
  expect(await firstStart(context)).toBeTruthy()
  expect(await missingSpace(context)).toEqual([expect.stringContaining('2 GB')])
})
