/*
 * Calls the whiteboard endpoints as an author on a test server and checks both the replies and the
 * picture table behind them.
 */
import { afterAll, expect, test } from 'vitest'
import { pictureFolders } from '../../records/folders'
import { startTestServer } from '../testing/testServer'

const { context, people, call, close } = await startTestServer()
afterAll(close)
const { author } = people

test('a board has a private picture from its creation to its deletion, and boards are listed in their order', async () => {
  // `tid` is sent although it has no effect: the picture still lands in the folder for boards.
  const insert = (title: string, seq: number) =>
    call(author, 'whiteboard/insertwhiteboard', { body: { title, seq }, query: { tid: 1 } })
  expect(await insert(' ', 0)).toMatchObject({ code: 1, msg: '请输入标题！' })
  const { wbid, picid } = await insert('板书', 2)
  // Created second, but its 1 sorts before the other board's 2.
  await insert('草稿', 1)
  expect(context.tables.pictures.get(picid)).toMatchObject({ Cid: author.ID, Tid: pictureFolders.boardpictreeID })

  // `picid` must be ignored, so the list still shows the old one.
  await call(author, 'whiteboard/updatewhiteboard', { body: { title: '生字', picid: 1, cid: 1 }, query: { id0: wbid } })
  expect(await call(author, 'whiteboard/getwhiteboards')).toMatchObject([{ Title: '草稿' }, { Title: '生字', Picid: picid }])

  await call(author, 'whiteboard/deletewhiteboards', { body: [wbid] })
  expect(context.tables.pictures.get(picid)).toBeUndefined()
})
