import { afterAll, expect, test } from 'vitest'
import { lessonRoot } from '../../records/folders'
import { sysNodes } from '../../records/sys'
import { Ledger } from '../seed/ledger'
import { seedRows } from '../seed/rows'
import { syss } from '../seed/sys'
import { ownRoots } from '../db/folderTrees'
import { startTestServer } from '../testing/testServer'

const server = await startTestServer()
afterAll(server.close)
const { call, context, people } = server
const { administrator, author, student } = people
const { tables } = context
context.store.transaction(() => seedRows(new Ledger(context.store), tables.syss, syss))

const titles = (rows: { Title: string }[]) => rows.map((row) => row.Title)
const root: number = await call(author, 'user/getusertree', { body: { id: author.ID } })
const newFolder = async (pid: number, title: string): Promise<number> =>
  (await call(author, 'sys/insertsys', { body: { pid, title, vinteger: 1, deptid: 9 } })).id

test('a tree of folders comes nested, with headings where they are asked for', async () => {
  const tree = await call(undefined, 'sys/getsyss', { body: { id: lessonRoot, dir: 1 } })
  expect(titles(tree[0].children)).toContain('识字')
  const spring = await newFolder(root, '春')
  await newFolder(spring, '三月')
  const own = await call(author, 'sys/getsyss', { body: { id: root }, query: { other: 1 } })
  expect(own).toMatchObject([{ ID: -1 }, { ID: 0 }, { Title: '春', Vinteger: 0, Deptid: 0, children: [{ Title: '三月' }] }])
  expect(await call(author, 'sys/getsyss', { body: { id: 0 } })).toMatchObject({ code: 1 })
  expect(titles(await call(administrator, 'sys/getsyss', { body: { id: 0 } }))).not.toContain('课程') // nobody's own tree
})

test('values of several lists come in the order of each, keys of services to administrators only', async () => {
  const { feeKinds, shareStatuses, speechKeys } = sysNodes
  const values = await call(undefined, 'sys/getvaluesyss', { body: { ids: `${shareStatuses},${feeKinds}` } })
  expect(titles(values)).toEqual(['免费', '公开', '收费', '精品', '待处理', '已同意', '已拒绝'])
  for (const body of [{ id: speechKeys }, { ids: `${feeKinds},${speechKeys}` }]) {
    expect(await call(author, 'sys/getvaluesyss', { body })).toMatchObject({ code: 1 })
    expect(await call(author, 'sys/getvoices', { body: { ids: String(speechKeys) } })).toMatchObject({ code: 1 })
    expect(titles(await call(administrator, 'sys/getvaluesyss', { body }))).toContain('apiKey')
  }
})

test('a tree of folders shows neither values nor the folders of others', async () => {
  const [key] = tables.syss.where({ Pid: sysNodes.speechKeys })
  expect(await call(undefined, 'sys/getsyss', { body: { id: key!.ID }, query: { includeparent: 1 } })).toEqual([])
  expect(await call(people.stranger, 'sys/getsyss', { body: { id: ownRoots } })).toMatchObject({ code: 1 })
})

test('folders nest some thirty deep, whether they are made or moved there', async () => {
  const refusal = { code: 1, msg: '目录的层数太多！' }
  async function nested(count: number) {
    const folders = [root]
    while (folders.length <= count) folders.push(await newFolder(folders.at(-1)!, '深'))
    return folders
  }
  const [deep, other] = [await nested(29), await nested(2)]
  expect(await call(author, 'sys/insertsys', { body: { pid: deep.at(-1), title: '深' } })).toMatchObject(refusal)
  const move = (pid?: number) => call(author, 'sys/updatesys', { query: { id0: other[1]! }, body: { pid } })
  expect(await move(deep.at(-2))).toMatchObject(refusal)
  expect(await move(deep.at(-3))).toMatchObject({ code: 0 })
})

test('a folder that holds anything stays, and so does a root', async () => {
  const [summer, autumn, winter] = [await newFolder(root, '夏'), await newFolder(root, '秋'), await newFolder(root, '冬')]
  await newFolder(summer, '六月')
  tables.lessons.insert({ Classify: autumn, Cid: author.ID })
  for (const id of [summer, autumn]) {
    expect(await call(author, 'sys/deletesys', { body: { id } })).toEqual({ code: 1, msg: '目录不为空，不能删除！' })
    expect(await call(author, 'sys/deletesyss', { body: [winter, id] })).toMatchObject({ code: 1 })
  }
  expect(await call(author, 'sys/deletesys', { body: { id: winter, kidid: 0 } })).toMatchObject({ code: 0 })
  expect(
    await call(author, 'sys/deletesys', { body: { id: await call(author, 'user/getusertree2', { body: { id: student.ID } }) } }),
  ).toMatchObject({ code: 1 })
})

test('a folder moves within its tree, never into itself, and a new number takes its lessons along', async () => {
  const [outer, other] = [await newFolder(root, '外'), await newFolder(root, '旁')]
  const inner = await newFolder(outer, '内')
  const move = (id0: number, pid: number) => call(author, 'sys/updatesys', { query: { id0 }, body: { pid } })
  expect(await move(outer, inner)).toMatchObject({ code: 1 })
  expect(await move(inner, lessonRoot)).toMatchObject({ code: 1 })
  expect(await move(inner, other)).toMatchObject({ code: 0 })

  const lesson = tables.lessons.insert({ Classify: other })
  await call(author, 'sys/updatesys', { query: { id0: other }, body: { id: 9000 } }) // not an author's to choose
  expect(tables.syss.get(9000)).toBeUndefined()
  expect(await call(administrator, 'sys/updatesys', { query: { id0: other }, body: { id: '9000' } })).toMatchObject({ code: 0 })
  expect([tables.lessons.get(lesson)!.Classify, tables.syss.get(inner)!.Pid]).toEqual([9000, 9000])
  // Below nothing it would be out of sight.
  for (const [endpoint, query] of [
    ['sys/insertsys', {}],
    ['sys/updatesys', { id0: lessonRoot }],
  ] as const)
    expect(await call(administrator, endpoint, { query, body: { pid: 8999, title: '春' } })).toMatchObject({ code: 1 })
})

const valueID = (Pid: number, Title: string) => tables.syss.ids({ Pid, Title })[0]!
const [premium, apiKey] = [valueID(sysNodes.feeKinds, '精品'), valueID(sysNodes.speechKeys, 'apiKey')]

test.each([
  [sysNodes.boardAdministrators, 'delete', '“提问管理员”是系统运行需要的目录，不能删除！'],
  [lessonRoot, { id: 7000 }, '“平台课程”是系统运行需要的目录，不能更改ID！'],
  [premium, 'delete', '“精品”是系统运行需要的数据，不能删除！'],
  [premium, { vinteger: 9 }, '“精品”是系统运行需要的数据，不能更改数值！'],
  [premium, { id: premium, vinteger: '3', title: '精选' }, ''],
  [apiKey, 'delete', '“apiKey”是系统运行需要的数据，不能删除！'],
  [apiKey, { pid: sysNodes.fonts }, '密钥不能移到公开的目录！'],
  [apiKey, { dir: 1 }, '目录和数据不能互相转换！'],
  [apiKey, { vinteger: '' }, ''],
  [lessonRoot, { deptid: '' }, ''],
  [tables.syss.ids({ Pid: sysNodes.prices, Vstring: 'lesson' })[0]!, { vinteger: '' }, '请填写数字！'],
  [valueID(sysNodes.copybooks, '咏鹅'), 'delete', '已删除1条记录！'],
])('the editor on row %i: %j', async (id, body, msg) => {
  const reply =
    body === 'delete'
      ? await call(administrator, 'sys/deletesys', { body: { id } })
      : await call(administrator, 'sys/updatesys', { query: { id0: id }, body })
  expect(reply.msg).toBe(msg)
})

test('an invalid value is offered in no form, and stays in the editor', async () => {
  const body = { id: sysNodes.copybooks }
  await call(administrator, 'sys/updatesys', { query: { id0: valueID(body.id, '春晓') }, body: { valid: 0 } })
  expect(titles(await call(author, 'sys/getvaluesyss', { body }))).not.toContain('春晓')
  expect(titles(await call(administrator, 'sys/getsyss1', { body }))).toContain('春晓')
})
