import { afterAll, expect, test } from 'vitest'
import { lessonRoot } from '../../records/folders'
import { feeKinds, type Lesson, lessonTypes, wholeTile } from '../../records/lesson'
import { startTestServer } from '../testing/testServer'
import { newItem, newLesson } from './itemTree'

const { context, people, call, close } = await startTestServer()
afterAll(close)
const { author, student, stranger } = people
const { lessons, items, pictures, audios, selectlessons } = context.tables

test('a lesson that was opened before shows every later change, and each student only his own pages', async () => {
  const id = newLesson(context, { ...author, device: 0 }, {})
  const page = items.get(newItem(context, { ...author, device: 0 }, { Lid: id }))!
  const open = (who = author) => call(who, 'lesson/getlesson', { body: { id } })
  await open()
  for (const [change, expected] of [
    [() => lessons.update(id, { Title: '春' }), { Title: '春' }],
    [() => items.update(page.ID, { Title: '一' }), { itemvs: [{ Title: '一' }] }],
    [() => pictures.update(page.Picid, { Filename: 'a.png' }), { itemvs: [{ Picfilename: '/Pictures/a.png' }] }],
    [() => audios.update(page.Auid, { Txt: '二' }), { itemvs: [{ Autxt: '二' }] }],
  ] as const) {
    change()
    expect(await open()).toMatchObject(expected)
  }
  selectlessons.insert({ Userid: student.ID, Lessonid: id, Itemids: String(page.ID) })
  const other = newItem(context, { ...author, device: 0 }, { Lid: id })
  expect((await open(student)).itemvs).toMatchObject([{ ID: other }])
})

test('a list of several batches comes whole and in order', async () => {
  const ids = context.store.transaction(() =>
    Array.from({ length: 250 }, (_, n) => lessons.insert({ Cid: author.ID, Title: '多', Seq: 250 - n })),
  )
  const list: { ID: number }[] = await call(author, 'lesson/getlessons', { body: { title: '多', classify: -1 } })
  expect(list.map(({ ID }) => ID)).toEqual(ids.toReversed())
  expect(list.filter((lesson) => 'treeidbak' in lesson)).toEqual([list[0]])
  const tiles = await call(author, 'lesson/getlessons', { body: { title: '多' }, query: { tiles: 1 } })
  expect(tiles.map(wholeTile)).toMatchObject(ids.toReversed().map((ID) => ({ ID, Title: '多', Cid: author.ID, Type: 2 })))
})

test('others are served while somebody searches many long texts', async () => {
  const Content = 'a'.repeat(99_000)
  context.store.transaction(() => {
    for (let n = 0; n < 600; n++) lessons.insert({ Cid: author.ID, Content })
  })
  const answered: string[] = []
  const search = call(author, 'lesson/getlessons', { body: { content: `${'a'.repeat(49)}b` } }).then(() =>
    answered.push('search'),
  )
  for (let n = 0; n < 3; n++) await call(stranger, 'testtoken').then(() => answered.push('others'))
  await search
  expect(answered).toEqual(['others', 'others', 'others', 'search'])
})

test('a page of a list comes with the number of all rows, and the last one in the place of a page that is gone', async () => {
  const ids = context.store.transaction(() =>
    [3, 1, 2].map((n) => lessons.insert({ Cid: author.ID, Title: `页${n}`, Seq: n, Type: lessonTypes.writing, Content: '永' })),
  )
  const read = async (query: object, body: object = {}, who = author) => {
    const { total, rows } = await call(who, 'lesson/getlessons', { body: { title: '页', ...body }, query: { size: 2, ...query } })
    return [total, ...rows.map(({ ID }: Lesson) => ids.indexOf(ID))]
  }
  expect(await read({ page: 1 })).toEqual([3, 1, 2])
  expect(await read({ page: 2 })).toEqual([3, 0])
  expect(await read({ page: 9 })).toEqual([3, 0])
  expect(await read({ page: 1, seq: 1 })).toEqual([3, 0, 2])
  expect(await read({ page: 1 }, { title: '没有' })).toEqual([0])
  // What a lesson's hidden text holds doesn't show in the number either.
  lessons.updateWhere({ ID: ids }, { Classify: lessonRoot, Feeid: feeKinds.premium })
  expect(await read({}, { usertree: lessonRoot, content: '永' }, stranger)).toEqual([0])
  expect(await read({}, { usertree: lessonRoot }, stranger)).toEqual([3, 1, 2])
})
