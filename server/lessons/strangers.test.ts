import { afterAll, beforeEach, expect, test } from 'vitest'
import { lessonRoot, pictureFolders } from '../../records/folders'
import { uses } from '../../records/item0'
import { feeKinds, lessonTypes } from '../../records/lesson'
import { templateKinds } from '../../records/template'
import type { ApiRequest, Credentials } from '../testing/callApi'
import { startTestServer } from '../testing/testServer'
import { newItem, newLesson } from './itemTree'

const { context, people, call, close } = await startTestServer()
afterAll(close)
const { author, stranger, guest } = people
const { audios, items, lessons, pictures, lessonsteps } = context.tables

/** The ID of a lesson that only its author may read. */
let secret: number
const newSecret = (ID = 0) => newLesson(context, { ...author, device: 0 }, { ID, Title: '秘密', Type: lessonTypes.pages })
beforeEach(() => (secret = newSecret()))

const titleFor = async (who: typeof stranger, id: unknown) => (await call(who, 'lesson/getlesson', { body: { id } })).Title
const upload = (lesson: object) =>
  call(stranger, 'lesson/uploadlesson', {
    form: { tid: 0, file: new Blob([JSON.stringify([{ Type: lessonTypes.pages, ...lesson }])]) },
  })

test('an ID counts as the same number for the permission check and for the handler', async () => {
  newSecret(1)
  expect(await titleFor(guest, true)).toBeUndefined()
  expect(await titleFor(author, [1])).toBe('秘密')
})

test('nobody gets a lesson before it is written, nor its title from a record of having played it', async () => {
  const ids = [secret + 1, secret + 2]
  expect(await call(stranger, 'selectlesson/insertselectlesson', { body: { ids } })).toMatchObject({ code: 1 })
  const next = newLesson(context, { ...author, device: 0 }, { Title: '以后' })
  expect(ids).toContain(next)
  expect(await titleFor(stranger, next)).toBeUndefined()
  expect(await call(stranger, 'lesson/insertresult', { body: { lessonid: secret, result: '[]' } })).toMatchObject({ code: 1 })
})

test("a lesson shows no media of other users: neither as a sound effect, nor by a file's reference, nor as subtitles", async () => {
  const photo = pictures.insert({ Tid: pictureFolders.perpictreeID, Userid: author.ID, Filename: 'photo.png' })
  const { id } = await call(stranger, 'lesson/insertlesson', { body: { title: '偷', auidc: photo } })
  expect(await call(stranger, 'lesson/getlesson', { body: { id } })).toMatchObject({ Title: '偷', Aufilenamec: '' })

  const slot = lessons.get(secret)!.Picid0
  await upload({ Title: '等', Piclinkid0: slot, Picfilename0: '' })
  pictures.update(slot, { Filename: 'cover.png' })
  const [waiting] = await call(stranger, 'lesson/getlessons', { body: { title: '等' } })
  expect(waiting).toMatchObject({ Title: '等', Picfilename0: '' })

  const itid = newItem(context, { ...author, device: 0 }, { Lid: secret })
  const file = new Blob(['WEBVTT\n\n00:00.000 --> 00:01.000\n你好\n'])
  expect(await call(author, 'item/uploadvtfile', { form: { itid, file } })).toMatchObject({ code: 0 })
  pictures.insert({ Tid: pictureFolders.perpictreeID, Filename: 'nobodys.png' })
  for (const body of [{ tid: 0 }, { userid: 1 }]) expect(await call(guest, 'pic/getpictures', { body })).toEqual([])
})

test('a request that names a key twice, in different letters, is refused: one would be checked and the other used', async () => {
  for (const [endpoint, body] of [
    ['template/updatetemplate', { type: templateKinds.lesson, title: '红', cid: 1, CID: author.ID }],
    ['share/getshares', { deptid: 1, DEPTID: 2 }],
    ['lesson/getlessons', { Content: '天', content: '' }],
    ['item/updateitem0positions', [{ id: 1, ID: 2 }]],
  ] as const)
    expect(await call(stranger, endpoint, { body }), endpoint).toMatchObject({ code: 1, msg: '请求格式错误！' })
  await upload({ Title: '步', lessonsteps: [{ Lessonid: 1, LESSONID: secret }] })
  expect(lessonsteps.where({}).map(({ Lessonid }) => lessons.get(Lessonid)!.Title)).toEqual(['步'])
})

test('a request that names no page or voice of its author changes nothing of others', async () => {
  const page = newItem(context, { ...author, device: 0 }, { Lid: secret, Static: uses.static, Seq: 7 })
  const [sound, slot] = ['a.mp3', 'b.mp3'].map((Filename) => audios.insert({ Filename }))
  audios.update(sound!, { Alterid: slot, Lessonaudioid: -5 })
  await call(stranger, 'lesson/updateitemseq', { query: { itemid: 0, seqfrom: 0, seqto: 99 } })
  await call(stranger, 'lesson/updateitemdid', { body: { id: page + 1, pid: 0, did: [page] } })
  await call(stranger, 'lessonaudio/setdefaultlessonaudio', { body: { id: -5 } })
  expect(items.get(page)).toMatchObject({ Seq: 7, Mid: '' })
  expect(audios.get(slot!)!.Filename).toBe('b.mp3')
})

test('a search tells nothing about the texts of a lesson that the caller may not play', async () => {
  const page = newItem(context, { ...author, device: 0 }, { Lid: secret, Title: '床前' })
  for (const named of [{ lid: secret }, { pid: page }, { id: page }])
    for (const title of ['床', '月'])
      expect(await call(guest, 'lesson/getitems', { body: { ...named, title } })).toMatchObject({ code: 1 })
  expect(await call(guest, 'lesson/getitems', { body: { pid: '0' } })).toEqual([])

  const paid = { Type: lessonTypes.writing, Feeid: feeKinds.premium, Classify: lessonRoot, Content: '人口手' }
  const id = lessons.insert({ ...paid, Cid: author.ID })
  const search = (who: Credentials, content = '') =>
    call(who, 'lesson/getlessons', { body: { usertree: lessonRoot, id, CONTENT: content } })
  expect(await search(guest)).toMatchObject([{ Content: '' }])
  expect(await search(guest, '人')).toEqual([])
  expect(await search(author, '人')).toMatchObject([{ Content: '人口手' }])
})

test("an element has no children, moves no other lesson's, and a sound has no variant in another lesson's voice", async () => {
  const me = { ...stranger, device: 0 }
  const lid = newLesson(context, me, {})
  const element = newItem(context, me, { Lid: lid, Pid: newItem(context, me, { Lid: lid }) })
  const others = newItem(context, { ...author, device: 0 }, { Lid: secret })
  const { Auid, Auid0 } = context.tables.items.get(element)!
  const lessonaudioid = context.tables.lessonaudios.insert({ Lessonid: secret })
  for (const [endpoint, request] of Object.entries<ApiRequest>({
    'lesson/insertitem': { body: { lid, pid: element } },
    'lesson/updateitem': { body: { layouts: [{ id: others, top0: 9 }] }, query: { id0: element } },
    'item/additems': { body: { title: ['一'] }, query: { lid, pid: element } },
    'lesson/copyitem0': { body: [element], query: { itemid: element } },
    'au/copyaudio1': { query: { sourceid: Auid, targetid: Auid0, lessonaudioid } },
  }))
    expect(await call(stranger, endpoint, request), endpoint).toMatchObject({ code: 1 })
  const answers = { body: { answers: [{ id: others, title: '一' }] }, query: { id0: element } }
  expect(await call(stranger, 'lesson/updateitem', answers)).toMatchObject({ code: 1 })
  const pasted = { body: { lid }, query: { copyof: others } }
  expect(await call(stranger, 'lesson/insertitem', pasted)).toEqual({ code: 1, msg: '没有权限复制！' })
})
