/*
 * Tests scenes and their choices through the API of a running test server: who sees which scene,
 * what is played in a lesson, and how scenes survive a trip through a file. Small helpers send the
 * requests as a given person, and the tables are read directly where a reply wouldn't show the
 * effect. All tests share one server and its rows, so they search by titles or contents of their
 * own.
 */
import { gzipSync } from 'node:zlib'
import sharp from 'sharp'
import { afterAll, expect, test } from 'vitest'
import type { Cartoon } from '../../records/cartoon'
import { pictureFolders } from '../../records/folders'
import { feeKinds, lessonTypes } from '../../records/lesson'
import { replacePictureFile, linkPicture } from '../media/records'
import type { Credentials } from '../testing/callApi'
import { startTestServer } from '../testing/testServer'

const server = await startTestServer()
afterAll(server.close)
const { call, context } = server
const { guest, administrator, author, student, stranger } = server.people

const read = (who: Credentials, body: object): Promise<Cartoon[]> => call(who, 'cartoon/getcartoons', { body })
/**
 * Returns the scene as its creator reads it back, with the fields of its slots, since the
 * insertion replies with the ID only.
 */
async function create(who: Credentials, body: object) {
  const { id } = await call(who, 'cartoon/insertcartoon', { body })
  return (await read(who, { id }))[0]!
}
/**
 * The endpoint takes the scenes as one text of IDs joined by commas, such as "3,4".
 */
const choose = (who: Credentials, userid: number, lessonid: number, ...scenes: Cartoon[]) =>
  call(who, 'selectcartoon/insertselectcartoon', { body: { userid, lessonid, ids: scenes.map(({ ID }) => ID).join() } })
const titles = (scenes: Cartoon[]) => scenes.map(({ Title }) => Title)
const png = (width: number) =>
  sharp({ create: { width, height: 9, channels: 3, background: 'teal' } })
    .png()
    .toBuffer()
const upload = (content: string | Buffer) =>
  call(administrator, 'cartoon/uploadcartoon', { form: { file: new Blob([new Uint8Array(Buffer.from(content))]) } })

test("an author's scene is hers alone, with its slots, whatever fee kind she sends", async () => {
  // The ID, the fee kind and the offline mark are fields for administrators; an author's are
  // dropped without a refusal.
  const scene = await create(author, { id: 777, title: '私', feeid: feeKinds.public, offline: 1 })
  expect(scene).toMatchObject({ Feeid: feeKinds.free, Offline: 0, Pictid12: pictureFolders.perctpictreeID })
  expect(scene.ID).not.toBe(777)
  const rename = (who: Credentials) => call(who, 'pic/updatepicture', { body: { title: '图' }, query: { id0: scene.Picid12 } })
  // Code 0 is success and 1 a refusal: the rights to a scene extend to the pictures in its slots.
  expect([(await rename(author)).code, (await rename(stranger)).code]).toEqual([0, 1])
  expect((await choose(stranger, stranger.ID, 0, scene)).code).toBe(1)

  // A lesson file that names the scene doesn't give it away either.
  const file = new Blob([
    JSON.stringify([{ Title: '偷', Type: lessonTypes.steps, selectcartoons: [{ Cartoonid: scene.ID, Ctitle: '私' }] }]),
  ])
  // The upload itself succeeds. What counts is that the stranger still can't read the scene
  // afterwards.
  expect((await call(stranger, 'lesson/uploadlesson', { form: { file } })).code).toBe(0)
  expect(await read(stranger, { id: scene.ID })).toEqual([])
})

test('a lesson file keeps its scene where another scene has the same ID', async () => {
  const [sea, hills] = [await create(author, { title: '大海' }), await create(author, { title: '高山' })]
  const { id } = await call(author, 'lesson/insertlesson', { body: { title: '爬山', type: lessonTypes.steps } })
  await choose(author, 0, id, hills)
  const written = await call(author, 'lesson/downloadlesson', { body: [id] })
  // Only the ID is exchanged, so the file now has the number of one scene with the title of the
  // other. The copy is expected to follow the title, and to choose the hills.
  const file = new Blob([written.replace(`"Cartoonid":${hills.ID}`, `"Cartoonid":${sea.ID}`)])
  await call(author, 'lesson/uploadlesson', { form: { file } })
  // Both lessons have the same title, so the copy is the one whose ID isn't that of the original.
  const copy = context.tables.lessons.ids({ Title: '爬山' }).find((other) => other !== id)
  expect(context.tables.selectcartoons.where({ Lessonid: copy })).toMatchObject([{ Cartoonid: hills.ID }])
})

test('guests see public scenes and those for lesson files, members all that have a fee kind', async () => {
  const kinds = { 自用: {}, 公开: { feeid: feeKinds.public }, 收费: { feeid: feeKinds.charged }, 离线: { offline: 1 } }
  for (const [title, fields] of Object.entries(kinds)) await create(administrator, { title, content: '平台', ...fields })
  // The scene without a fee kind is missing from both lists, and the charged one from the guest's.
  expect(titles(await read(guest, { content: '平台' }))).toEqual(['公开', '离线'])
  // Zero, empty text and null, as a blank form sends them, must not narrow the search.
  expect(titles(await read(author, { content: '平台', seq: 0, feeid: '', offline: null }))).toEqual(['公开', '收费', '离线'])
})

test("a student plays his own scenes and the lesson's, each once, until they are deleted", async () => {
  const lessonid = context.tables.lessons.insert({ Cid: author.ID, Feeid: feeKinds.public })
  const [a, b, c] = [
    await create(author, { title: '甲' }),
    await create(author, { title: '乙' }),
    await create(author, { title: '丙' }),
  ]
  // The first scene is chosen twice for the student, for this lesson and for all lessons, and the
  // third twice for everybody in the lesson. The former makes two rows that must be played as one,
  // the latter a single row.
  await choose(author, student.ID, lessonid, a)
  await choose(author, student.ID, 0, a, b)
  await choose(author, 0, lessonid, c)
  await choose(author, 0, lessonid, c)
  const played = async (who: Credentials) =>
    titles(await call(who, 'selectcartoon/getrunselectcartoons', { body: { userid: student.ID, lessonid } }))
  // The guest asks for the student's scenes too, but may not act for him and gets just what is
  // chosen for everybody in this public lesson.
  expect([await played(student), await played(guest)]).toEqual([['甲', '乙', '丙'], ['丙']])
  expect(context.tables.selectcartoons.ids({ Cartoonid: c.ID })).toHaveLength(1)

  // The choice has to follow the scene to its new ID. As 5000 is now the highest, the scene moves
  // behind the third one, which the next expectation shows.
  await call(administrator, 'cartoon/updatecartoon', { body: { id: 5000 }, query: { id0: b.ID } })
  await call(author, 'cartoon/deletecartoons', { body: [a.ID] })
  expect(await played(student)).toEqual(['丙', '乙'])
  // Deleting a scene takes the picture records of its slots along.
  expect(context.tables.pictures.get(a.Picid0)).toBeUndefined()
})

test.for([0, 1])('a scene from a file with link %i has a file of its own where it had a link', async (link) => {
  const scene = await create(administrator, { title: `链${link}` })
  const library = context.tables.pictures.insert({ Tid: pictureFolders.selectpictreeID })
  await replacePictureFile(context, [library], await png(16))
  await replacePictureFile(context, [scene.Picid1], await png(32))
  // Slot 1 has a file of its own, 32 wide, while slot 12 borrows the library's, 16 wide. The
  // widths tell the two apart in the copy.
  linkPicture(context, library, scene.Picid12)
  const json = await call(administrator, 'cartoon/downloadcartoon', { body: [scene.ID], query: { link } })
  await upload(gzipSync(json))
  // Original and copy share their title and come in the order of their IDs, so the second is the
  // copy. For either value of `link` its slot 12 must have the width of the library's picture and
  // no link.
  const [, copy] = await read(administrator, { title: scene.Title })
  expect(copy).toMatchObject({ Width1: 32, Width12: 16, Piclinkid12: 0, Pictype2: 0 })
})

/**
 * A record counts as a scene only if the content field of every slot is present, here 0 to 12; the
 * fields may be empty.
 */
const slots = Object.fromEntries(Array.from({ length: 13 }, (_, slot) => [`Picfilecontent${slot}`, '']))
// The cases fail at successive stages: a gzip stream cut off after 20 bytes, a record that lacks
// most slots, and a medium that can't be read. In the last one the good scene comes first and
// still must not be added.
test.for([
  ['已损坏', gzipSync('[{"Title":"断"}]').subarray(0, 20)],
  ['这不是场景文件', JSON.stringify([{ Title: '课', Picfilecontent0: '' }])],
  [
    '“坏”的图片或视频',
    JSON.stringify([
      { ...slots, Title: '好' },
      { ...slots, Title: '坏', Picfilecontent3: 'data:image/png;base64,AAAA' },
    ]),
  ],
] as const)('a file is refused with "%s" and changes nothing', async ([reason, content]) => {
  const before = context.tables.cartoons.ids({})
  expect(await upload(content)).toEqual({ code: 1, msg: expect.stringContaining(reason) })
  expect(context.tables.cartoons.ids({})).toEqual(before)
})

test('a page of scenes holds only those that the caller may see', async () => {
  for (const [who, title] of [
    [author, '页乙'],
    [stranger, '页丙'],
    [author, '页甲'],
  ] as const)
    await call(who, 'cartoon/insertcartoon', { body: { title } })
  const query = { page: 2, size: 1 }
  // Two of the three scenes are the author's. Were the pages cut before the filter, the stranger's
  // scene would be counted and could take up the second page.
  const { total, rows } = await call(author, 'cartoon/getcartoons', { body: { title: '页' }, query })
  expect([total, rows.map(({ Title }: { Title: string }) => Title)]).toEqual([2, ['页甲']])
})
