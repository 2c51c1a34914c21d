import { readdirSync } from 'node:fs'
import { afterAll, expect, test } from 'vitest'
import { lessonTypes } from '../../records/lesson'
import { mediaFolder } from '../media/files'
import { startTestServer } from '../testing/testServer'
import { newLesson } from './itemTree'
import { moveResultsToFiles } from './resultTexts'

const { address, context, people, call, close } = await startTestServer()
afterAll(close)
const { author } = people
const { results } = context.tables
const lessonid = newLesson(context, { ...author, device: 0 }, { Title: '春', Type: lessonTypes.combined })

const recording = (text: string) => JSON.stringify([{ id: 1, c: 1, t: 2, sf: `data:audio/wav;base64,${btoa(text)}`, wf: '' }])
const save = (text: string, title = '') =>
  call(author, 'lesson/insertresult', { body: { lessonid, title, result: recording(text) } })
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

  expect(await save('three', '一')).toMatchObject({ id })
  await expect.poll(files).toHaveLength(2)
  expect((await read(id)).find(({ ID }: { ID: number }) => ID === id)).toMatchObject({ Result: recording('three') })
  await call(author, 'lesson/deleteresults', { body: [id, second] })
  await expect.poll(files).toEqual([])
})

test('records of an earlier version, and those that a lesson file brings, move out of the database', async () => {
  results.insert({ Userid: author.ID, Lessonid: lessonid, Result: recording('old') })
  expect(await read()).toMatchObject([{ Result: recording('old') }])
  await moveResultsToFiles(context)
  expect(textsInDatabase()).toEqual([''])
  expect(await read()).toMatchObject([{ Result: recording('old') }])

  const file = await call(author, 'lesson/downloadlesson', { body: [lessonid], query: { rst: 1 } })
  expect(file).not.toContain('.private')
  expect(await call(author, 'lesson/uploadlesson', { form: { tid: 0, file: new Blob([file]) } })).toMatchObject({ code: 0 })
  await expect.poll(textsInDatabase, { timeout: 30_000 }).toEqual(['', ''])
  const [copy] = results.where({ ID: results.ids({}).slice(-1) })
  const [moved] = await call(author, 'lesson/getresults', { body: { lessonid: copy!.Lessonid } })
  expect(JSON.parse(moved.Result)).toMatchObject([{ sf: `data:audio/wav;base64,${btoa('old')}` }])
})
