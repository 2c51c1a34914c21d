/*
 * Drives classes, called departments in the requests, and the shares that connect people: joining
 * by a code, inviting, sharing folders, handing out quotas and appointing masters. A share starts
 * out pending and is agreed to or refused by the other side, or by an administrator, so the tests
 * sign in as both in turn. Much of the setup is done by request, and at the end the stored records
 * are often read back the same way, because the page alone wouldn't show what was saved.
 * `withClass` tests start with a class whose master is the author. The last tests turn to the
 * administrator's lists of departments and users.
 */
import type { Locator, Page } from '@playwright/test'
import { pageTypes } from '../records/item'
import { answerKinds, uses } from '../records/item0'
import { shareKinds, shareStatuses } from '../records/share'
import { expectAccessible } from './accessibility'
import { click, tick, tile } from './actions'
import { createLesson, element, lessonPage } from './reader/lessons'
import { expect, test } from './start'

const dialog = (page: Page, name: string) => page.getByRole('dialog', { name })
/**
 * Presses without waiting for an outcome, for dialogs that have to stay open, as after a refusal.
 * `close` is for those that must go away.
 */
const press = (within: Locator, name: string) => within.getByRole('button', { name, exact: true }).click()
/**
 * Exact, because the state is part of a node's text: 一班 doesn't match 一班（待处理）.
 */
const node = (page: Page, text: string) => page.getByRole('tree').getByText(text, { exact: true })
async function close(form: Locator, button = '确定') {
  await press(form, button)
  await expect(form).toBeHidden()
}

/**
 * Opens the picker from a field and confirms the user found. The hit has to be visible before
 * confirming, or the picker would be closed with nobody chosen. The username must therefore lead
 * to exactly one hit.
 */
async function pickUser(page: Page, field: Locator, username: string) {
  await field.click()
  const picker = dialog(page, '请输入用户名查找用户')
  await picker.getByLabel('用户名').fill(username)
  await press(picker, '搜索')
  await expect(picker.getByText(/^ID \d+/)).toBeVisible()
  await close(picker)
}

/** Gives the author a class with a stock of 100 drawings. */
const withClass = test.extend<{ deptid: number }>({
  // Hands the test the id of the class. Tests join it with the code a1 and the check code 8642,
  // and count on the stock of 100.
  deptid: async ({ post, people }, use) => {
    const { id } = await post('administrator', 'dept/insertdept', { body: { title: '一班', code: 'a1', vercode: '8642' } })
    await post('administrator', 'dept/updatedept', { body: { id, aipic: 100 } })
    await post('administrator', 'dept/updatedeptmaster', { body: { id, masterids: people.author.ID } })
    await use(id)
  },
})

withClass('he joins by the code, and she agrees', async ({ page, people, signIn, deptid }) => {
  await signIn('student', '/#/sharefolder')
  await click(page, '发起请求')
  const request = dialog(page, '请求共享')
  await request.getByLabel('标题').fill('我想进班')
  await press(request, '查找机构编码')
  const picker = dialog(page, '请输入机构编码查找机构')
  await picker.getByRole('textbox', { name: '机构编码' }).fill('a1')
  await press(picker, '搜索')
  // The ID is filled in by the search, so it tells that the class was found.
  await expect(picker.getByLabel('ID')).toHaveValue(String(deptid))
  // A corrected code is no longer that of the class found.
  await picker.getByRole('textbox', { name: '机构编码' }).fill('a2')
  // The picker must stay open here, so that the code can be corrected in it.
  await press(picker, '确定')
  await expect(page.getByText('请选择机构！')).toBeVisible()
  await picker.getByRole('textbox', { name: '机构编码' }).fill('a1')
  await press(picker, '搜索')
  await expect(picker.getByLabel('ID')).toHaveValue(String(deptid))
  await close(picker)
  // A wrong check code is refused by a message and leaves the request open with its title and
  // class, so correcting the one field is enough.
  await request.getByLabel('验证码').fill('0000')
  await press(request, '确定')
  await expect(page.getByText('验证码错误！')).toBeVisible()
  await request.getByLabel('验证码').fill('8642')
  await close(request)
  await expect(node(page, '一班（待处理）')).toBeVisible()
  await expectAccessible(page)

  await signIn('author', '/#/deptmgmt')
  await node(page, '一班').click()
  await tile(page, people.student.Realname).click()
  const received = dialog(page, '编辑共享')
  // Whoever leaves with a note typed saves it, and decides nothing.
  await received.getByLabel('备注').fill('先问家长')
  await press(received, '关闭此对话框')
  // Leaving with something unsaved brings up this question.
  await press(dialog(page, '提示'), '保存')
  await expect(received).toBeHidden()
  await tile(page, people.student.Realname).click()
  await expect(received.getByLabel('备注')).toHaveValue('先问家长')
  // The note was stored, but the request still waits for a decision.
  await expect(received.getByLabel('状态')).toHaveValue('待处理')
  await close(received, '同意')
  await expect(page.getByRole('img', { name: '已同意' })).toBeVisible()
  await expectAccessible(page)
})

withClass('he plays from her folder, she sees his result, she ends the share', async ({ page, people, signIn, post, deptid }) => {
  // He becomes somebody else's student, so that only the class and the share connect them.
  const { ID: userid, Realname, Username } = people.student
  await post('administrator', 'user/updateuser', { body: { id: userid, pid: people.administrator.ID } })
  // `userid` and `cid` are both the student: he asks on his own behalf, and gives the check code.
  // The author then agrees as master of the class.
  const { id } = await post('student', 'share/insertshare', { body: { userid, cid: userid, deptid, deptvercode: '8642' } })
  await post('author', 'share/updateshare', { body: { id, status: shareStatuses.agreed } })
  // A question whose right answer is 河水, and a star that appears once it is chosen. The star later
  // shows that his result really is what she looks at.
  const elements = [element({ Title: '河水', Correct: answerKinds.right }), element({ Title: '⭐', Static: uses.star, Star: 1 })]
  const lesson = await createLesson(post, { Title: '小河', itemvs: [lessonPage({ Type: pageTypes.choice, elements })] })
  const pid = await post('author', 'user/getusertree2', { body: { id: people.author.ID } })
  const { id: treeid } = await post('author', 'sys/insertsys', { body: { pid, title: '古诗' } })
  // Puts the lesson into the folder 古诗, which is what gets shared below.
  await post('author', 'selectlesson/insertselectlesson', { body: { ids: lesson, treeid } })

  await signIn('author', '/#/sharefolder')
  await click(page, '发起请求')
  const request = dialog(page, '请求共享')
  await request.getByLabel('标题').fill('本周')
  // The kind of request decides which field names the other person: 用户姓名 here, 共享者姓名 when a folder
  // is asked for.
  await request.getByText('分享', { exact: true }).click()
  await pickUser(page, request.getByLabel('用户姓名'), Username)
  await request.getByLabel('目录标题').click()
  await node(page, '古诗').click()
  await close(request)

  await signIn('student', '/#/sharefolder')
  // The node is named after the other person, the title and the state, so it changes to 已同意 once
  // he agrees.
  await node(page, `${people.author.Realname}：本周（待处理）`).click()
  await close(dialog(page, '编辑共享'), '同意')
  await node(page, '古诗').click()
  await tile(page, '小河').click()
  await click(page, '播放')
  await click(page, '开始')
  await click(page, '河水')
  await expect(page.getByText('⭐')).toBeVisible()
  await click(page, '保存成绩')
  await page.getByLabel('记录标题').fill('第一次')
  await click(page, '确定')
  await expect(page.getByText('成绩保存成功！')).toBeVisible()
  // Kept so that he can return to this very address after the share has ended.
  const player = page.url()
  await click(page, '返回')
  await expect(tile(page, '小河')).toBeVisible()

  await signIn('author', `/#/deptmgmt?deptid=${deptid}`)
  await tile(page, Realname).click()
  await click(page, '查看成绩')
  await tile(page, '小河').click()
  await click(page, '查看')
  await expect(page.getByText('⭐')).toBeVisible()
  // The way back has two steps, first to his lessons and then to the class, and each must arrive
  // where it came from.
  await click(page, '返回')
  await expect(tile(page, '小河')).toBeVisible()
  await click(page, '返回')
  await expect(page.getByRole('heading', { name: '一班' })).toBeVisible()

  await page.goto('/#/sharefolder')
  await node(page, `${Realname}：本周（已同意）`).click()
  await press(dialog(page, '编辑共享'), '删除')
  await close(dialog(page, '提示'))
  await expect(page.getByText('删除成功！')).toBeVisible()
  // The address that played the lesson a moment ago must now turn him away, as the share was what
  // let him in.
  await signIn('student', player)
  await expect(page.getByText('这一课现在打不开，选别的课吧！')).toBeVisible()
})

withClass('she invites a stranger, makes him a master, and asks him for a folder', async ({ page, signIn, post, deptid }) => {
  // A new user without any class or share, so every connection in this test comes from what she
  // does.
  await post('administrator', 'user/insertuser', { body: { username: 'lilaoshi', realname: '李老师' } })
  const request = dialog(page, '请求共享')
  // Fills and sends whichever request is open; `field` is the label of the person's field, which
  // depends on the kind of request.
  async function send(field: string) {
    await request.getByLabel('标题').fill('你好')
    await pickUser(page, request.getByLabel(field), 'lilaoshi')
    await close(request)
  }
  await signIn('author', `/#/deptmgmt?deptid=${deptid}`)
  await node(page, '一班').click()
  await tile(page, '添加学生').click()
  await send('用户姓名')
  await expect(tile(page, '李老师')).toBeVisible()

  const masters = dialog(page, '一班_机构管理员')
  // Leaves him standing in the fields without adding him. The button for masters is reached by
  // pointing at the class.
  async function lookUpMaster() {
    await node(page, '一班').hover()
    await click(page, '管理员')
    await pickUser(page, masters.getByLabel('管理员ID'), 'lilaoshi')
  }
  // Whoever stands in the fields isn't lost by ×.
  await lookUpMaster()
  await press(masters, '关闭此对话框')
  await press(dialog(page, '提示'), '保存')
  await expect(masters).toBeHidden()
  // The author, who was master from the start, and the one just saved on leaving.
  expect(await post('author', 'dept/getmasters', { query: { deptid } })).toHaveLength(2)

  await page.goto('/#/sharefolder')
  await click(page, '发起请求')
  // Turns the request round: she asks him for a folder instead of offering one.
  await request.getByText('共享', { exact: true }).click()
  await send('共享者姓名')
  await expect(node(page, '李老师：你好（待处理）')).toBeVisible()
})

withClass(
  '确定 saves both tabs of a member, and a double click hands quotas out once',
  async ({ page, people, signIn, post, deptid }) => {
    const { ID, Realname } = people.student
    const { id } = await post('author', 'share/insertshare', { body: { userid: ID, deptid, title: '邀请' } })
    await post('student', 'share/updateshare', { body: { id, status: shareStatuses.agreed } })
    // Of these 105 the next request hands 5 to the student. The class is left with 100 and he has
    // 5 when the page opens.
    await post('administrator', 'dept/updatedept', { body: { id: deptid, aipic: 105 } })
    await post('author', 'dept/adduserresource', { body: { id: ID, aipic: 5 }, query: { fromdeptid: deptid } })

    await signIn('author', `/#/deptmgmt?deptid=${deptid}`)
    await tile(page, Realname).click()
    const member = dialog(page, '编辑共享')
    await member.getByLabel('备注').fill('组长')
    await member.getByRole('tab', { name: '资源分配' }).click()
    await member.getByLabel('资源来源').selectOption('一班')
    await member.getByRole('spinbutton', { name: '绘画额度' }).fill('40')
    // Leaves the number field, after which the preview adds the 40 to his 5.
    await page.keyboard.press('Tab')
    await expect(member.getByText('分配后 45')).toBeVisible()
    // Two full clicks in quick succession, each held for 40 ms. The second must not hand out
    // another 40.
    await member.getByRole('button', { name: '确定' }).dblclick({ delay: 40 })
    await expect(member).toBeHidden()
    // 100 less 40 once. Handed out twice, the class would have 20 left and he would have 85.
    expect(await post('author', 'dept/getdepts')).toMatchObject([{ Aipic: 60 }])
    expect(await post('author', 'user/getuser', { body: { id: ID } })).toMatchObject({ Aipic: 45 })
    // The note was typed on the other tab, which is no longer in front when 确定 is pressed.
    expect(await post('author', 'share/getshare', { body: { ID: id } })).toMatchObject({ Content: '组长' })
  },
)

withClass("a note on a member doesn't undo a colleague's refusal", async ({ page, people, signIn, post, deptid }) => {
  const { ID, Realname } = people.student
  const { id } = await post('student', 'share/insertshare', {
    body: { userid: ID, cid: ID, deptid, deptvercode: '8642', title: '进班' },
  })
  await post('author', 'share/updateshare', { body: { id, status: shareStatuses.agreed } })
  await signIn('author', `/#/deptmgmt?deptid=${deptid}`)
  await tile(page, Realname).click()
  const member = dialog(page, '编辑共享')
  await member.getByLabel('备注').fill('转学了')
  // The refusal comes while her dialog is open and still holds the agreed state. Saving that state
  // along with the note would undo the refusal.
  await post('administrator', 'share/updateshare', { body: { id, status: shareStatuses.refused } })
  await close(member)
  const request = await post('author', 'share/getshare', { body: { ID: id } })
  expect(request).toMatchObject({ Content: '转学了', Status: shareStatuses.refused })
})

test('an administrator agrees to a request for a folder, and names one of its owner', async ({ page, people, signIn, post }) => {
  const [{ ID: userid, Username }, cid] = [people.author, people.administrator.ID]
  const { id: owner } = await post('administrator', 'user/insertuser', { body: { username: 'lilaoshi', realname: '李老师' } })
  // The author asks the owner for a folder: `userid` is the one asking and `cid` the one asked.
  // The administrator who decides is neither of them.
  const ask = { askwhat: shareKinds.receive, title: '请共享', userid, username: Username, cid: owner, usernamec: 'lilaoshi' }
  const { id } = await post('author', 'share/insertshare', { body: ask })
  // Both the administrator and the owner get a folder, so that a tree of the wrong person would
  // show.
  for (const [user, title] of [
    [cid, '我的目录'],
    [owner, '古诗'],
  ] as const) {
    const pid = await post('administrator', 'user/getusertree2', { body: { id: user } })
    await post('administrator', 'sys/insertsys', { body: { pid, title } })
  }
  await signIn('administrator', '/#/sharemgmt')
  await page.getByRole('table').getByRole('button', { name: '编辑' }).click()
  const request = dialog(page, '编辑共享')
  await press(request, '同意')
  // Agreeing to such a request means naming the folder to share, so without one it is refused and
  // the dialog stays open.
  await expect(page.getByText('请填写目录ID！')).toBeVisible()
  await request.getByLabel('目录标题').click()
  // The tree offered is the owner's, even though the administrator is the one signed in.
  await expect(node(page, '我的目录')).toBeHidden()
  await node(page, '古诗').click()
  await close(request, '同意')
  expect(await post('author', 'share/getshare', { body: { ID: id } })).toMatchObject({
    Status: shareStatuses.agreed,
    Treetitle: '古诗',
  })
})

test('an administrator makes a department and gives it a master', async ({ page, people, signIn, post }) => {
  await signIn('administrator')
  await page.getByRole('link', { name: '机构管理' }).click()
  await click(page, '新建目录')
  const created = dialog(page, '新建机构')
  await created.getByLabel('名称').fill('春苗小学')
  for (const code of ['机构编码', '验证码']) await created.getByLabel(code).fill('8642')
  await close(created)
  // The next one has codes of its own.
  await click(page, '新建目录')
  for (const code of ['机构编码', '验证码']) await expect(created.getByLabel(code)).toHaveValue('')
  await created.getByRole('button', { name: '取消' }).click()
  await node(page, '春苗小学').hover()
  await click(page, '管理员')
  const masters = dialog(page, '春苗小学_机构管理员')
  await pickUser(page, masters.getByLabel('管理员ID'), people.author.Username)
  // Adds him at once and keeps the dialog open for the next one.
  await press(masters, '添加')
  // Who stands in the fields becomes one too.
  await pickUser(page, masters.getByLabel('管理员ID'), people.administrator.Username)
  await close(masters)
  // Read as the author, who finds the department among his own because he is now its master. The
  // match is strict on length and order: first the one added by the button, then the one saved by
  // 确定.
  expect(
    await post('author', 'dept/getmasters', { query: { deptid: (await post('author', 'dept/getdepts'))[0].ID } }),
  ).toMatchObject([{ ID: people.author.ID }, { ID: people.administrator.ID }])
  expect(await post('author', 'dept/getdepts')).toMatchObject([{ Title: '春苗小学' }])
})

test("a refusal opens its field's tab, and correcting a name doesn't bring spent quota back", async ({
  page,
  people,
  signIn,
  post,
}) => {
  const { ID: id } = people.author
  await post('administrator', 'user/updateuser', { body: { id, aipic: 9 } })
  await signIn('administrator', '/#/usermgmt')
  await tick(page, id)
  await expectAccessible(page)
  // The quota falls from 9 to 2 after the list was loaded, so the page still holds the old number
  // when the dialog opens.
  await post('administrator', 'user/updateuser', { body: { id, aipic: 2 } })
  await press(page.locator('footer'), '编辑')
  await dialog(page, '编辑用户').getByLabel('ID', { exact: true }).fill('1')
  // Puts another tab in front before saving. The refused ID is on the first tab, and a field can't
  // take the focus while its tab is hidden.
  await dialog(page, '编辑用户').getByRole('tab', { name: '资源分配' }).click()
  await press(dialog(page, '编辑用户'), '确定')
  // Both marked as invalid and focused, which tells that its tab has come to the front again.
  await expect(page.locator('[aria-invalid=true]:focus')).toHaveValue('1')
  await dialog(page, '编辑用户').getByLabel('ID', { exact: true }).fill(String(id))
  await dialog(page, '编辑用户').getByLabel('姓名').fill('王老师')
  await close(dialog(page, '编辑用户'))
  // The name has changed and the quota is still 2. A save that sent back all the loaded fields
  // would have restored the 9.
  expect(await post('author', 'user/getuser', { body: { id } })).toMatchObject({ Realname: '王老师', Aipic: 2 })
})

test('who is ticked on another page is announced, by number and name', async ({ page, people, signIn, post }) => {
  // Nine more users push the list past one page, with 老师9 on the second.
  for (let i = 1; i < 10; i++)
    await post('administrator', 'user/insertuser', { body: { username: `laoshi${i}`, realname: `老师${i}` } })
  await signIn('administrator', '/#/usermgmt')
  await tick(page, people.author.ID)
  await click(page, '下一页')
  await page.getByRole('row', { name: '老师9' }).getByRole('checkbox').click()
  // The count includes the author, whose row is on the page before and no longer visible.
  await expect(page.getByText('已选 2 条')).toBeVisible()
  await expectAccessible(page)
  await press(page.locator('footer'), '改密')
  // The ticked users are taken one after another in the order of ticking, each dialog giving its
  // number, the real name and the username. Cancelling the first leads on to the second.
  await press(dialog(page, '修改密码 1/2 · 王老师（author）'), '取消')
  await press(dialog(page, '修改密码 2/2 · 老师9（laoshi9）'), '关闭此对话框')
  // One of the two is still ticked after both dialogs, and 取消选择 clears it from whichever page is
  // shown.
  await expect(page.getByText('已选 1 条')).toBeVisible()
  await click(page, '取消选择')
  await expect(page.getByText(/已选/)).toBeHidden()
})
