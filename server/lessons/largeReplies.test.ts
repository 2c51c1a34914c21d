import { afterAll, expect, test } from 'vitest'
import { wholeTile } from '../../records/lesson'
import { startTestServer } from '../testing/testServer'
import { newItem, newLesson } from './itemTree'

const { context, people, call, close } = await startTestServer()
afterAll(close)
const { author, student } = people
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
