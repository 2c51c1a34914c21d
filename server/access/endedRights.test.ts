import { afterAll, expect, test } from 'vitest'
import { rightRules, rightTypes } from '../../records/authorize'
import { audioFolders, pictureFolders } from '../../records/folders'
import { feeKinds, lessonTypes } from '../../records/lesson'
import { newItem, newLesson } from '../lessons/itemTree'
import { startTestServer } from '../testing/testServer'

const { context, people, call, close } = await startTestServer()
afterAll(close)
const { administrator, author, student, stranger, strangerStudent } = people
const { authorizes, films, items, lessons, pictures, audios, selectlessons, syss } = context.tables

const lessonOf = (who: typeof author, fields: object = {}) =>
  newLesson(context, { ...who, device: 0 }, { Title: '春', Type: lessonTypes.pages, ...fields })
const titleFor = async (who: typeof author, id: number) => (await call(who, 'lesson/getlesson', { body: { id } })).Title
const give = (giver: typeof author, ids: number, userid: number) =>
  call(giver, 'selectlesson/insertselectlesson', { body: { ids, userid } })

test('the media of a page belong to its lesson: whoever made it loses them with his grant', async () => {
  const lid = lessonOf(author)
  const grant = authorizes.insert({
    Userid: stranger.ID,
    Tablename: 'lesson',
    Did: lid,
    Type: rightTypes.change,
    Rule: rightRules.allow,
  })
  const { id } = await call(stranger, 'lesson/insertitem', { body: { lid, title: '一' } })
  const { Picid, Auid } = items.get(id)!
  const variant = audios.insert({ Alterid: Auid, Cid: stranger.ID, Tid: audioFolders.perlsautreeID })
  pictures.update(Picid, { Filename: 'page.png', Type: 1 })
  const allowed = async (who: typeof author) => {
    const listed = await call(who, 'pic/getpictures', { body: { tid: pictureFolders.perlspictreeID } })
    const heard = await call(who, 'au/getaudios', { body: { tid: audioFolders.perlsautreeID } })
    const writes = [
      await call(who, 'pic/updatepicture', { query: { id0: Picid }, body: { title: '图' } }),
      await call(who, 'pic/copypicture', { query: { sourceid: Picid, userid: 1 }, body: [0] }),
      await call(who, 'au/updateaudio', { query: { id0: Auid }, body: { title: '音' } }),
      await call(who, 'au/deleteaudios', { body: [variant] }),
    ]
    const has = (rows: { ID: number }[], ID: number) => rows.some((row) => row.ID === ID)
    return [has(listed, Picid), has(heard, Auid), ...writes.map(({ code }) => code === 0)]
  }
  expect(await allowed(stranger)).toEqual([true, true, true, true, true, true])
  authorizes.remove([grant])
  expect(await allowed(stranger)).toEqual([false, false, false, false, false, true])
  expect(await allowed(author)).toEqual([true, true, true, true, true, true])
})

test('a student who changes teachers loses the private lessons of the former one, and keeps his records', async () => {
  const [given, filmed, own] = [lessonOf(author), lessonOf(author), lessonOf(stranger)]
  await give(author, given, student.ID)
  films.insert({ Userid: student.ID, Lids: String(filmed) })
  await call(student, 'lesson/insertresult', { body: { lessonid: given, result: '[]' } })
  const titles = (who: typeof author) => Promise.all([given, filmed, own].map((id) => titleFor(who, id)))
  expect(await titles(student)).toEqual(['春', '春', undefined])

  await call(administrator, 'user/updateuser', { query: { id0: student.ID }, body: { pid: stranger.ID } })
  await give(stranger, own, student.ID)
  expect(await titles(student)).toEqual([undefined, undefined, '春'])
  expect(await titles(stranger)).toEqual([undefined, undefined, '春'])
  for (const who of [student, stranger])
    expect(await call(who, 'lesson/getresultlesson', { body: { userid: student.ID, lessonid: given } })).toMatchObject({
      ID: given,
    })
  await call(administrator, 'user/updateuser', { query: { id0: student.ID }, body: { pid: author.ID } })
})

test('a withdrawn lesson tells no newer title or cover, wherever it is still listed', async () => {
  const id = lessonOf(author, { Feeid: feeKinds.public })
  await give(stranger, id, strangerStudent.ID)
  await call(strangerStudent, 'lesson/insertresult', { body: { lessonid: id, result: '[]' } })
  const { id: filmid } = await call(stranger, 'film/insertfilm', { query: { kidid: strangerStudent.ID }, body: { title: '影' } })
  await call(stranger, 'film/addfilmlessons', { query: { filmid }, body: [id] })
  context.tables.pays.insert({ Userid: strangerStudent.ID, Lessonid: id, Tdate: '2001-01-01T00:00:00.000Z' })

  const userid = strangerStudent.ID
  const toPlay = async (who: typeof author, title = '') => [
    ...(await call(who, 'selectlesson/getselectlessons', { body: { userid, ltitle: title } })),
    ...(await call(who, 'film/getfilmlessons', { query: { filmid, title } })),
  ]
  const replies = async (title = '') =>
    JSON.stringify([
      ...(await toPlay(stranger, title)),
      ...(await call(strangerStudent, 'lesson/getresults', { body: { ltitle: title } })),
      ...(await call(strangerStudent, 'pay/getpays', { body: { userid, ltitle: title } })),
    ])
  expect(await toPlay(strangerStudent)).toHaveLength(2)
  pictures.update(lessons.get(id)!.Picid0, { Filename: 'new.png', Type: 1 })
  expect((await replies()).match(/"L?[Tt]itle":"春"/g)).toHaveLength(4)
  expect((await replies()).match(/new\.png/g)).toHaveLength(4)
  lessons.update(id, { Feeid: feeKinds.free, Title: '夏' })
  expect((await replies()).match(/已收回的课程/g)).toHaveLength(4)
  expect(await replies()).not.toMatch(/夏|new\.png/)
  expect(await replies('夏')).toBe('[]')
  // The child finds nothing on his home screen or in his film that he can't open.
  expect(await toPlay(strangerStudent)).toEqual([])
})

test('a page that was withheld from a student is not in what he downloads from a shared folder', async () => {
  const lid = lessonOf(author)
  const [page] = ['一', '二'].map((Title) => newItem(context, { ...author, device: 0 }, { Lid: lid, Title }))
  const folder = await call(author, 'user/getusertree2', { body: { id: author.ID } })
  selectlessons.insert({ Userid: author.ID, Lessonid: lid, Treeid: folder })
  selectlessons.insert({ Userid: student.ID, Lessonid: lid, Itemids: String(page) })
  const share = { askwhat: 2, status: 1, title: '春', userid: student.ID, cid: author.ID, treeid: folder }
  expect(await call(author, 'share/insertshare', { body: share })).toMatchObject({ code: 0 })
  const file = await call(student, 'lesson/downloadlesson', { body: [lid] })
  expect(JSON.parse(file)[0].itemvs).toMatchObject([{ Title: '二' }])
})

test('nobody learns the facts of a private picture, or the name of the private folder that a lesson is in', async () => {
  const ID = pictures.insert({ Tid: pictureFolders.perpictreeID, Userid: author.ID, Filename: 'none.png', Type: 4 })
  pictures.insert({ Linkid: ID })
  const facts = async (who: typeof author) => [
    (await call(who, 'pic/getpicinfo', { query: { id: ID } })).Type,
    await call(who, 'pic/getlinks', { query: { id: ID } }),
  ]
  expect(await facts(stranger)).toEqual([0, 0])

  const Classify = syss.insert({
    Pid: await call(author, 'user/getusertree', { body: { id: author.ID } }),
    Title: '离婚',
    Dir: 1,
  })
  const id = lessonOf(author, { Feeid: feeKinds.public, Classify })
  const folderFor = async (who: typeof author) => (await call(who, 'lesson/getlesson', { body: { id } })).Classifytitle
  expect([await folderFor(author), await folderFor(stranger), await folderFor(student)]).toEqual(['离婚', '', ''])
  const file = await call(stranger, 'lesson/downloadlesson', { body: [id] })
  expect(JSON.parse(file)[0].Classifytitle).toBe('')
})
