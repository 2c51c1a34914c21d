import { afterAll, expect, test } from 'vitest'
import type { Bbs } from '../../records/bbs'
import { pictureFolders } from '../../records/folders'
import { sysNodes } from '../../records/sys'
import type { Credentials } from '../testing/callApi'
import { startTestServer } from '../testing/testServer'

const server = await startTestServer()
afterAll(server.close)
const { call, context, people } = server
const { administrator, author, student, stranger } = people

const write = async (who: Credentials, content: string, pid = 0): Promise<number> =>
  (await call(who, 'bbs/insertbbs', { body: { content, pid, cid: stranger.ID, realname: '别人' } })).id
const read = (who: Credentials, body: object = {}, searchChildren = false, showTree = true): Promise<Bbs[]> =>
  call(who, 'bbs/getbbss', { body, query: { searchChildren: String(searchChildren), showTree: String(showTree) } })
/** Posts as texts, each with its replies. */
const texts = (posts: Bbs[]): unknown[] =>
  posts.map(({ Content, children }) => (children ? [Content, ...texts(children)] : Content))

const question = await write(author, '怎么登录？')
const answer = await write(administrator, '点登录。', question)
await write(author, '谢谢！', answer)
await write(administrator, '还有问题吗？', question)
await write(author, '怎么退出？')
await write(student, '登录不了。')

test('people read their own threads, whoever looks after the board reads all', async () => {
  const own = ['怎么退出？', ['怎么登录？', ['点登录。', '谢谢！'], '还有问题吗？']]
  expect(texts(await read(author))).toEqual(own)
  expect(texts(await read(administrator))).toEqual(['登录不了。', ...own])
  expect(await read(stranger)).toEqual([])
  expect(texts(await read(author, { pid: question }))).toEqual([['点登录。', '谢谢！'], '还有问题吗？'])
  expect((await read(author, { id: question }))[0]).toMatchObject({ Cid: author.ID, Realname: '小明', Editable: true })
})

test('replies are searched where that is wanted, and bring what is below them', async () => {
  const search = async (...wanted: [boolean, boolean]) => texts(await read(administrator, { content: '登录' }, ...wanted))
  expect(await search(false, false)).toEqual(['登录不了。', '怎么登录？'])
  expect(await search(true, false)).toEqual(['登录不了。', '点登录。', '怎么登录？'])
  expect(texts(await read(administrator, { content: '点' }, true, true))).toEqual([['点登录。', '谢谢！']])
})

test('administrators move posts, but none below itself', async () => {
  const move = (who: Credentials, id: number, pid: number) =>
    call(who, 'bbs/updatebbs', { body: { id, pid, content: '点这里。' } })
  expect((await move(administrator, question, answer)).code).toBe(1)
  await move(administrator, answer, 0)
  expect(context.tables.bbss.get(answer)).toMatchObject({ Pid: 0, Content: '点这里。', Cid: administrator.ID })
  await move(administrator, answer, question)
  await move(author, question, answer)
  expect(context.tables.bbss.get(question)).toMatchObject({ Pid: 0, Content: '点这里。' })
})

test.for([' \n ', '字'.repeat(1001), { 字: 1 }])('a post needs words, and not too many', async (content) => {
  const { code } = await call(author, 'bbs/insertbbs', { body: { content } })
  expect(code).toBe(1)
})

test('nobody makes a thread so deep that the board can no longer be sent', async () => {
  let pid = await write(stranger, '在吗？')
  for (let i = 1; i < 100; i++) pid = await write(stranger, '在吗？', pid)
  expect(await write(stranger, '在吗？', pid)).toBeUndefined()
  context.tables.bbss.remove(context.tables.bbss.where({ Cid: stranger.ID }).map(({ ID }) => ID))
})

test('attachments follow the rights of their post, and go with it', async () => {
  const file = new Blob(['<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>'])
  const form = { tid: pictureFolders.bbspictreeID, bbsid: answer, file }
  const attached = (who: Credentials) => call(who, 'pic/getpictures', { form: { bbsid: answer } })
  expect((await call(stranger, 'pic/uploadpictures', { form })).code).toBe(1)
  expect((await call(administrator, 'pic/uploadpictures', { form })).code).toBe(0)
  expect(await attached(stranger)).toEqual([])
  const [picture] = await attached(author)
  const { ID } = picture
  const posts = await read(author, {}, true, false)
  expect(posts.filter(({ Pictures }) => Pictures.length)).toMatchObject([{ ID: answer, Pictures: [picture] }])
  const rename = (who: Credentials) => call(who, 'pic/updatepicture', { query: { id0: ID }, body: { title: '登录页' } })
  expect((await rename(author)).code).toBe(1)

  context.tables.syss.insert({ Pid: sysNodes.boardAdministrators, Vinteger: stranger.ID })
  expect((await rename(stranger)).code).toBe(0)
  expect((await call(stranger, 'bbs/deletebbs', { body: { id: question } })).code).toBe(0)
  expect(texts(await read(stranger, {}, true))).toEqual(['登录不了。', '怎么退出？'])
  expect(context.tables.pictures.get(ID)).toBeUndefined()
})
