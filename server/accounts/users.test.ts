import { afterAll, expect, test } from 'vitest'
import { sysNodes } from '../../records/sys'
import { startTestServer } from '../testing/testServer'
import { chiefAdminID, lookupPurposes, ownAccount, roles } from '../../records/user'
import { signIn } from '../http/credentials'

const server = await startTestServer()
afterAll(server.close)
const { call, context, people } = server
const { administrator, author, student, stranger } = people
const { users } = context.tables

test.each([
  [{}, '请填写姓名！'],
  [{ realname: '小红' }, '请填写用户名！'],
  [{ realname: '小红', username: ' ab ' }, '用户名不能少于4位！'],
  [{ realname: '小红', username: 'xiaohong', telephone: '12800000000' }, '请输入有效的电话号码！'],
])('a new account with %j', async (body, msg) => {
  expect(await call(author, 'user/insertuser', { body })).toMatchObject({ code: 1, msg })
})

test('a student belongs to the author who made him, whatever the request claims', async () => {
  const body = { id: 7777, pid: stranger.ID, cid: 1, role: 1, aipic: 5, username: 'xiaohong', realname: '小红' }
  const { id } = await call(author, 'user/insertuser', { body })
  const [made] = await call(author, 'user/getusers', { body: { id } })
  expect(made).toMatchObject({
    Pid: author.ID,
    Cid: author.ID,
    Role: roles.student,
    Aipic: 0,
    Valid: 1,
    Pictype: 0,
    Aipicfilename: '',
  })
  expect(made.Picid).toBeGreaterThan(0)
  expect(id).not.toBe(7777)
})

test('authors hand quotas to their students and take them back, never more than there is', async () => {
  users.update(author.ID, { Aipic: 10, Ocr: 3 })
  users.update(student.ID, { Aipic: 5 })
  const hand = (who: typeof author, body: object) => call(who, 'user/updateuser', { query: { id0: student.ID }, body })
  const left = () => [users.get(author.ID)!.Aipic, users.get(student.ID)!.Aipic]

  expect(await hand(author, { aipic: '12', ocr: 0 })).toMatchObject({ code: 0 })
  expect(left()).toEqual([3, 12])
  expect(await hand(author, { realname: '小刚', aipic: 16 })).toEqual({ code: 1, msg: '额度不足！', field: 'Aipic' })
  expect(await hand(author, { aipic: -1 })).toMatchObject({ code: 1 })
  expect(users.get(student.ID)!.Realname).toBe('小明')
  expect(await hand(student, { aipic: 99 })).toMatchObject({ code: 0 }) // a student's quotas are ignored
  expect(left()).toEqual([3, 12])
  expect(await hand(author, { aipic: 0 })).toMatchObject({ code: 0 })
  expect(left()).toEqual([15, 0])
})

test('nobody becomes the chief administrator or closes the account that he is signed in with', async () => {
  const ID = users.insert({ Role: roles.administrator, Realname: '副校长' })
  const other = { ID, Token: signIn(context, ID) }
  const rename = (who: typeof other) =>
    call(who, 'user/updateuser', { query: { id0: chiefAdminID }, body: { username: 'chief', realname: '校长' } })
  const refusal = { code: 1, msg: '首席管理员的账号只有他自己能改！' }
  expect(await rename(other)).toEqual(refusal)
  expect(await call(other, 'user/updatepassword', { body: { id: chiefAdminID } })).toEqual(refusal)
  expect(await rename({ ID: chiefAdminID, Token: administrator.Token! })).toMatchObject({ code: 0 })
  expect(await call(other, 'user/unregisteruser', { body: { id: ID } })).toMatchObject({ code: 1, msg: ownAccount })
})

test('a new account doesn’t get the ID of a deleted one that left questions or purchases', async () => {
  const { bbss, lessons, pays } = context.tables
  const [left, unused] = [800, 801]
  bbss.insert({ Cid: left, Content: '私人问题' })
  pays.insert({ Userid: 1, Lessonid: left })
  const create = (id: number) =>
    call(administrator, 'user/insertuser', { body: { id, username: `reused${id}`, realname: '新老师' } })
  const refusal = { code: 1, msg: '这个ID以前用过，请换一个！', field: 'ID' }
  expect(await create(left)).toEqual(refusal)
  expect(await create(unused)).toMatchObject({ code: 0 })
  expect(await call(administrator, 'user/updateuser', { query: { id0: unused }, body: { id: left } })).toEqual(refusal)
  const lesson = lessons.insert({ Cid: administrator.ID })
  expect(await call(administrator, 'lesson/updatelesson', { query: { id0: lesson }, body: { id: left } })).toEqual(refusal)
})

test('the chief administrator sets the quotas of authors', async () => {
  const set = (who: typeof author) => call(who, 'user/updateuser', { query: { id0: stranger.ID }, body: { yyhc: 50 } })
  await set(stranger)
  expect(users.get(stranger.ID)!.Yyhc).toBe(0)
  await set(administrator)
  expect(users.get(stranger.ID)!.Yyhc).toBe(50)
})

test('only administrators change the ID and the parent, and references follow', async () => {
  const id = users.insert({ Role: roles.author, Username: 'moving', Realname: '李老师' })
  const child = users.insert({ Role: roles.student, Pid: id, Username: 'follows', Realname: '小李' })
  const lesson = context.tables.lessons.insert({ Cid: id })
  const update = (who: typeof author, id0: number, body: object) => call(who, 'user/updateuser', { query: { id0 }, body })

  expect(await update(administrator, id, { id: author.ID })).toEqual({ code: 1, msg: 'ID已存在！', field: 'ID' })
  expect(await update(administrator, id, { id: '9'.repeat(20) })).toEqual({ code: 1, msg: '数字太大！', field: 'ID' })
  expect(await update(administrator, 4999, { realname: '李' })).toEqual({ code: 1, msg: '用户不存在！' })
  expect(await update(author, 4999, { realname: '李' })).toEqual({ code: 1, msg: '没有权限！' })
  expect(await update(administrator, id, { id: 5000, pid: 0 })).toMatchObject({ code: 0 })
  expect(users.get(child)!.Pid).toBe(5000)
  expect(context.tables.lessons.get(lesson)!.Cid).toBe(5000)

  expect(await update(administrator, 5000, { pid: author.ID })).toMatchObject({ code: 1 }) // has a student himself
  const single = users.insert({ Role: roles.author })
  expect(await update(administrator, single, { pid: single })).toMatchObject({ code: 1 })
  expect(await update(author, student.ID, { pid: stranger.ID })).toMatchObject({ code: 1, field: 'Pid' })
  expect(await update(author, student.ID, { id: student.ID, pid: '' })).toMatchObject({ code: 0 })
  expect(users.get(student.ID)!.Pid).toBe(author.ID)
})

test('an emptied number is refused, and a typed 0 holds', async () => {
  const update = (body: object) => call(administrator, 'user/updateuser', { query: { id0: student.ID }, body })
  for (const emptied of [{ pid: '' }, { pid: null }, { id: '' }])
    expect(await update(emptied)).toMatchObject({ code: 1, msg: '请填写数字！' })
  expect(users.get(student.ID)).toMatchObject({ Pid: author.ID, Role: roles.student })
  expect(await update({ pid: '0', seq: '' })).toMatchObject({ code: 0 })
  expect(users.get(student.ID)).toMatchObject({ Pid: 0, Role: roles.author, Seq: 0 })
  expect(await update({ pid: author.ID })).toMatchObject({ code: 0 })

  const price = context.tables.syss.insert({ Pid: sysNodes.prices, Dir: 0, Title: '课程', Vinteger: 30 })
  const setPrice = (vinteger: unknown) => call(administrator, 'sys/updatesys', { query: { id0: price }, body: { vinteger } })
  expect(await setPrice('')).toEqual({ code: 1, msg: '请填写数字！', field: 'Vinteger' })
  expect(await setPrice('0')).toMatchObject({ code: 0 })
})

test('whatever is known of an account is set or searched by, or else refused', async () => {
  const update = (body: object) => call(author, 'user/updateuser', { query: { id0: student.ID }, body })
  const find = (body: object) => call(author, 'user/getusers', { body })
  expect(await update({ address: '长江路' })).toMatchObject({ code: 0 })
  expect(await find({ address: '长江' })).toMatchObject([{ ID: student.ID }])
  expect(await update({ role: roles.administrator, address: '黄河路' })).toMatchObject({ code: 1, field: 'Role' })
  expect(await find({ address: '黄河' })).toEqual([])
  for (const secret of [{ password: '1' }, { USERTREE: 1 }]) expect(await find(secret)).toMatchObject({ code: 1 })
})

test('a student searches his own account, never that of his teacher', async () => {
  users.update(author.ID, { Telephone: '13800000000' })
  const find = (body: object) => call(student, 'user/getusers', { query: { searchChildren: 'false' }, body })
  expect(await find({})).toMatchObject([{ ID: student.ID }])
  expect(await find({ telephone: '138' })).toEqual([])
})

const list = (query: Record<string, string>, username: string) =>
  call(administrator, 'user/getusers', { query, body: { username } })
const names = (found: { Username: string }[]) => found.map((user) => user.Username)

test('accounts are listed flat or as a tree, and searched with or without students', async () => {
  const teacher = users.insert({ Role: roles.author, Username: 'list-teacher', Realname: '甲' })
  users.insert({ Role: roles.student, Pid: teacher, Username: 'list-pupil', Realname: '乙' })
  users.insert({ Role: roles.student, Pid: teacher, Username: 'other-pupil', Realname: '丙' })

  expect(names(await list({}, 'list-'))).toEqual(['list-teacher', 'list-pupil'])
  expect(names(await list({ seq: '1' }, 'list-'))).toEqual(['list-pupil', 'list-teacher'])
  expect(names(await list({ searchChildren: 'false' }, 'list-'))).toEqual(['list-teacher', 'list-pupil', 'other-pupil'])
  const [tree, ...others] = await list({ searchChildren: 'false', showTree: 'true' }, 'list-')
  expect([tree.Username, names(tree.children), others]).toEqual(['list-teacher', ['list-pupil', 'other-pupil'], []])
})

test('a login name tells whose it is and no more, of a child only to who may invite him, and nobody collects names', async () => {
  const find = (who: typeof author, { ID }: { ID: number }, isparent = 0) =>
    call(who, 'user/getuser', { query: { isparent }, body: { username: users.get(ID)!.Username } })
  const namesOf = ({ ID }: { ID: number }) => {
    const { Username, Realname } = users.get(ID)!
    return { ID, Username, Realname }
  }
  expect(await find(stranger, author)).toEqual(namesOf(author))
  const { receiver, member, rightsHolder } = lookupPurposes
  expect(await find(stranger, student, receiver)).toEqual(namesOf(student))
  for (const purpose of [undefined, member, rightsHolder]) expect(await find(stranger, student, purpose)).toBe('')
  context.tables.deptmasters.insert({ Deptid: context.tables.depts.insert({}), Userid: stranger.ID })
  expect(await find(stranger, student, member)).toEqual(namesOf(student))
  for (let i = 0; i < 110; i++) expect(await find(stranger, author)).toEqual(namesOf(author))
  for (let i = 0; i < 100; i++) await call(stranger, 'user/getuser', { body: { username: `nobody${i}` } })
  expect(await find(stranger, author)).toMatchObject({ code: 1, msg: expect.stringContaining('尝试次数过多') })
})

test('an account goes with what it was given, but not while students or lessons depend on it', async () => {
  const remove = (who: typeof author, id: number) => call(who, 'user/deleteuser', { body: { id } })
  const parent = users.insert({ Role: roles.author })
  const child = users.insert({ Role: roles.student, Pid: parent, Ocr: 7 })
  context.tables.selectlessons.insert({ Userid: child, Lessonid: 1 })
  expect(await remove(administrator, parent)).toEqual({ code: 1, msg: '请先删除这个用户的学生！' })
  expect(await remove(administrator, child)).toMatchObject({ code: 0 })
  expect(context.tables.selectlessons.where({ Userid: child })).toEqual([])
  expect(users.get(parent)).toMatchObject({ Ocr: 0 })
  const { syss } = context.tables
  const keeper = syss.insert({ Pid: sysNodes.boardAdministrators, Vinteger: parent })
  await call(administrator, 'user/updateuser', { query: { id0: parent }, body: { id: 700 } })
  expect(syss.get(keeper)!.Vinteger).toBe(700)
  expect(await remove(administrator, 700)).toMatchObject({ code: 0 })
  expect(syss.get(keeper)).toBeUndefined()
  expect(await remove(author, author.ID)).toMatchObject({ code: 1 })
})
