/*
 * Follows a teacher's work with her students: making them, giving and taking back lessons, sharing
 * quota, browsing folders, and returning from the player or an editor. Lessons, folders and quota
 * are mostly prepared by calling endpoints, then the screen is opened at an address that names the
 * student, tab, folder and search. The result is read from the screen and, where the server's
 * state matters, by another call as the account concerned. Data has to exist before the screen
 * that lists it is opened, and a route has to be set before the request it stops.
 */
import type { Route } from '@playwright/test'
import { lessonRoot } from '../records/folders'
import { feeKinds, lessonTypes } from '../records/lesson'
import { expectAccessible } from './accessibility'
import { click, tile } from './actions'
import { createLesson, element, lessonPage } from './reader/lessons'
import { expect, test } from './start'

/**
 * One page with one text, enough for a lesson to be listed and recognised when it is played.
 */
const onePage = (Title: string) => [lessonPage({ elements: [element({ Title })] })]

test('a teacher makes a student and gives him a lesson, which he finds and plays', async ({ page, signIn, post }) => {
  await createLesson(post, { Title: '小河', itemvs: onePage('河水清清') })
  await signIn('author')
  await page.getByRole('link', { name: '学生管理' }).click()
  await click(page, '新建学生')
  await page.getByRole('textbox', { name: '姓名' }).fill('朵朵')
  // With its spaces this name has four characters, without them two. The refusal shows that the
  // spaces aren't counted.
  await page.getByRole('textbox', { name: '用户名' }).fill(' dd ')
  await click(page, '确定')
  await expect(page.getByText('用户名不能少于4位！')).toBeVisible()
  await page.getByRole('textbox', { name: '用户名' }).fill('duoduo')
  await click(page, '确定')
  const password = page.getByRole('dialog', { name: '修改密码' })
  // The spaces are dropped here too: the repetition without them matches, and the student later
  // signs in with plain 1234.
  await password.getByLabel('密码', { exact: true }).fill(' 1234 ')
  await password.getByLabel('重复密码').fill('1234')
  await password.getByRole('button', { name: '确定' }).click()

  await tile(page, '朵朵').click()
  await click(page, '选择课程')
  await click(page, '制作课件')
  await tile(page, '小河').click()
  await click(page, '选择')
  await expect(tile(page, '小河')).toContainText('已选')

  await page.evaluate(() => localStorage.clear())
  // The detour makes the next address a full load. Between two addresses that differ only after
  // the #, the app would keep running with whatever it remembers of the teacher.
  await page.goto('/nothing')
  await page.goto('/#/login')
  await page.getByLabel('用户名').fill('duoduo')
  await page.getByLabel('密码', { exact: true }).fill('1234')
  await page.keyboard.press('Enter')
  await tile(page, '小河').click()
  await expect(page.getByRole('button', { name: '河水清清' })).toBeVisible()
})

test("another teacher's student is refused", async ({ page, people, signIn }) => {
  // The administrator is no student of the author account, and the name given in the address
  // doesn't change that.
  await signIn('author', `/#/userkidlesson?id=${people.administrator.ID}&realname=别人`)
  await expect(page.getByText('没有权限！')).toBeVisible()
  await expect(page).toHaveURL(/kidmgmt$/)
})

test("a tab that can't be read doesn't offer its commands for the lessons of the tab before", async ({
  page,
  people,
  signIn,
  post,
}) => {
  const ids = await createLesson(post, { Title: '小河', itemvs: onePage('河水清清') })
  // No userid is sent, so the lesson isn't assigned to the student: his own list is still empty at
  // the end of the test.
  await post('author', 'selectlesson/insertselectlesson', { body: { ids } })
  await signIn('author', `/#/userkidlesson?id=${people.student.ID}&realname=小明&activename=second`)
  await expect(tile(page, '小河')).toBeVisible()
  await page.route(/getselectlessons/, (route) => route.abort())
  await click(page, '已选课程')
  await expect(page.getByText('没有读到课程。')).toBeVisible()
  await expect(tile(page, '小河')).toBeHidden()
  await page.unroute(/getselectlessons/)
  // Nothing is clicked after the route is lifted. The tab reads again by itself and only then says
  // that it is empty, which differs from not having been read.
  await expect(page.getByText('这里还没有课程。')).toBeVisible()
})

test('his tab lists a lesson just assigned, whatever folder and search it had', async ({ page, people, signIn, post }) => {
  const { ID } = people.student
  await createLesson(post, { Title: '小河', itemvs: onePage('河水清清') })
  // The answer is the id of the user's top folder, used here as the parent of the new one.
  const pid = await post('author', 'user/getusertree', { body: { id: ID } })
  const { id: folder } = await post('author', 'sys/insertsys', { body: { pid, title: '周一' } })
  await signIn('author', `/#/userkidlesson?id=${ID}&realname=小明&treeid1=${folder}&searchtitle=大山`)
  // The address also brought the search 大山, which would keep 小河 out of the list to choose from.
  await page.getByLabel('查询条件').fill('')
  await click(page, '制作课件')
  await tile(page, '小河').click()
  await click(page, '选择')
  await page.getByRole('dialog').getByText('未分类').click()
  // The lesson went to 未分类, so a folder still named in the address would keep it out of sight in
  // his tab.
  await expect(page).not.toHaveURL(/treeid1/)
  await click(page, '已选课程')
  // 小河 was also in the tab just left, so this button is awaited first to be sure that his list is
  // the one on the screen.
  await expect(page.getByRole('button', { name: '不选' })).toBeVisible()
  await expect(tile(page, '小河')).toBeVisible()
})

for (const screen of ['homeuser', 'userkidlesson', 'userfilmlesson'])
  test(`${screen}, opened while the line is cut, comes by itself when the line is back`, async ({ page, people, signIn }) => {
    // One pattern serves all three screens, since a request that a screen doesn't make is simply
    // never matched.
    await page.route(/getusertree|getfilmtitles/, (route) => route.abort())
    await signIn('author', `/#/${screen}?id=${people.student.ID}`)
    // Every request is tried for some eight seconds.
    await expect(page.getByText('这一页还没有打开')).toBeVisible({ timeout: 60_000 })
    // The page isn't reloaded and nothing is clicked, so the screen has to try again on its own.
    await page.unrouteAll()
    await expect(page.getByRole('button', { name: '平台课程' })).toBeVisible()
  })

test('of nine items she unticks two: he gets seven, and she still gets nine', async ({ page, people, signIn, post }) => {
  // Each item's title is one character, so the titles joined together show at a glance which items
  // are left.
  const itemvs = [...'一二三四五六七八九'].map((Title) => lessonPage({ Title }))
  const id = await createLesson(post, { Title: '数字', Type: lessonTypes.steps, itemvs })
  await post('author', 'selectlesson/insertselectlesson', { body: { ids: id, userid: people.student.ID } })
  await signIn('author', `/#/userkidlesson?id=${people.student.ID}&realname=小明`)

  const held: Route[] = []
  // Requests are collected without an answer, which keeps the dialog waiting for the present
  // choice.
  await page.route(/getselectlesson$/, (route) => void held.push(route))
  await tile(page, '数字').click()
  await click(page, '题目')
  await expect.poll(() => held.length).toBe(1)
  // While the choice is unknown it can't be confirmed, or an unread choice could be saved over the
  // real one.
  await expect(page.getByRole('button', { name: '确定' })).toBeDisabled()
  await held[0]!.continue()
  // Each click switches an item: 二 and 八 go off, while 五 goes off and comes on again. Nine less
  // two leaves seven.
  for (const title of '二五八五') await click(page, title)
  await click(page, '确定')
  await expect(page.getByText('学生姓名：小明')).toBeVisible()
  await expect(tile(page, '数字')).toBeVisible()

  const titles = async (who: 'author' | 'student') =>
    (await post(who, 'lesson/getlesson', { body: { id } })).itemvs.map(({ Title }: { Title: string }) => Title).join('')
  // The same lesson id is read under both accounts, and the answer depends on who asks: his lacks
  // 二 and 八, hers is whole.
  expect([await titles('student'), await titles('author')]).toEqual(['一三四五六七九', '一二三四五六七八九'])
})

test('a folder of the platform opens from every tab, among the public lessons', async ({ page, people, signIn, post }) => {
  const { id: classify } = await post('administrator', 'sys/insertsys', { body: { pid: lessonRoot, title: '古诗', dir: 1 } })
  const create = (title: string, body: object) => post('administrator', 'lesson/insertlesson', { body: { title, ...body } })
  // The three lessons tell two conditions apart. 咏鹅 is in the folder but charged, and 动物 is public
  // but lies in the root, so 古诗 among the public lessons has to show 春晓 alone.
  await create('春晓', { classify, feeid: feeKinds.public })
  await create('咏鹅', { classify, feeid: feeKinds.charged })
  await create('动物', { classify: lessonRoot, feeid: feeKinds.public })
  await signIn('author', `/#/userkidlesson?id=${people.student.ID}&realname=小明&activename=forth`)
  await page.getByRole('tree').first().getByText('古诗').click()
  await expect(page.getByRole('heading', { name: '古诗' })).toBeVisible()
  await expect(page.locator('.tile .title')).toHaveText(['春晓'])
  await click(page, '收费课程')
  await expect(page.locator('.tile .title')).toHaveText(['咏鹅'])
})

test('each of two trees marks its own folder, stays folded, and does without the other', async ({
  page,
  people,
  signIn,
  post,
}) => {
  await post('administrator', 'sys/insertsys', { body: { pid: lessonRoot, title: '古诗', dir: 1 } })
  const pid = await post('author', 'user/getusertree', { body: { id: people.author.ID } })
  // The folder gets a subfolder on the next line, because a tree without one would have nothing to
  // fold.
  const { id: treeid0 } = await post('author', 'sys/insertsys', { body: { pid, title: '识字' } })
  await post('author', 'sys/insertsys', { body: { pid: treeid0, title: '上册' } })
  const tree = (name: string) => page.getByRole('complementary', { name })
  // A current node also encloses its subfolders, so only its direct child, its own row, is taken;
  // otherwise 上册 could be read along with 识字.
  const marked = (name: string) => tree(name).locator('.is-current > .el-tree-node__content')
  // Both trees are read through the same endpoint and only the id in the body tells them apart, so
  // just the platform's request is cut. The handler has a name so that it can be removed again.
  const cutOff = (route: Route) => (route.request().postDataJSON().id === lessonRoot ? route.abort() : route.continue())

  await page.route(/getsyss/, cutOff)
  await signIn('author', `/#/userkidlesson?id=${people.student.ID}&realname=小明&activename=forth&treeid0=${treeid0}`)
  await expect(marked('我的目录')).toHaveText('识字')
  await expect(tree('平台目录').getByText('古诗')).toBeHidden()
  await page.unroute(/getsyss/, cutOff)
  await page.reload()

  // The subfolder has an arrow of its own inside this node, so the first one is taken, which
  // belongs to 识字.
  await tree('我的目录').locator('.is-current .el-tree-node__expand-icon').first().click()
  await expect(tree('我的目录').getByText('上册')).toBeHidden()
  await tree('平台目录').getByText('古诗').click()
  await expect(marked('平台目录')).toHaveText('古诗')
  await click(page, '制作课件')
  await expect(marked('我的目录')).toHaveText('识字')
  // The mark goes with the tab: back at her own lessons, 识字 has it again and the platform's tree
  // has none.
  await expect(marked('平台目录')).toHaveCount(0)
  // The folder was folded by hand before the tabs changed, and being marked again must not unfold
  // it.
  await expect(tree('我的目录').getByText('上册')).toBeHidden()
  await click(page, '新建')
  await page.getByRole('dialog', { name: '新建课程' }).getByRole('button', { name: '取消' }).click()

  await click(page, '收起我的目录')
  await click(page, '收藏课程')
  // Folding her own tree carries over to the favourites: their tree comes up folded, with a button
  // to unfold it.
  await expect(page.getByRole('button', { name: '展开收藏目录' })).toBeVisible()
})

test('quota moves from the teacher to her student, and never beyond what she has', async ({ page, people, signIn, post }) => {
  const { author, student } = people
  // The id in the query names the account that is changed, while the first argument says who makes
  // the change and so whose quota is drawn on.
  const setDrawings = (who: 'administrator' | 'author', id0: number, aipic: number) =>
    post(who, 'user/updateuser', { body: { aipic }, query: { id0 } })
  await setDrawings('administrator', author.ID, 15)
  // Of the 15 just received, 5 go to the student and 10 stay with the teacher.
  await setDrawings('author', student.ID, 5)
  await signIn('author', '/#/kidmgmt')
  await tile(page, student.Realname).click()
  await click(page, '修改信息')
  await page.getByRole('tab', { name: '资源分配' }).click()
  const slider = page.getByRole('slider', { name: '绘画额度' })
  // The slider reaches as far as both shares together, 5 + 10 = 15, since what the student already
  // has can be given again.
  await expect(slider).toHaveAttribute('max', '15')
  await slider.fill('12')
  await click(page, '确定')
  await expect(page.getByText('更新成功！')).toBeVisible()
  // With 12 of the 15 at the student, 3 are left.
  expect(await post('author', 'user/getuser', { body: { id: author.ID } })).toMatchObject({ Aipic: 3 })
  // From 12 to 20 would take 8 more, and she has 3, so the call answers with code 1.
  expect(await setDrawings('author', student.ID, 20)).toMatchObject({ code: 1 })

  // What changes while the dialog is open is not undone by saving it.
  await tile(page, student.Realname).click()
  await click(page, '修改信息')
  // The dialog has to have its fields before the quota changes, or it would already start with the
  // new value.
  await expect(page.getByRole('textbox', { name: '姓名' })).toBeVisible()
  await setDrawings('author', student.ID, 11)
  await click(page, '确定')
  await expect(page.getByRole('dialog')).toHaveCount(0)
  // The dialog was opened at 12 and saved untouched. The 11 set meanwhile remains, so the
  // unchanged quota wasn't written back.
  expect(await post('author', 'user/getuser', { body: { id: student.ID } })).toMatchObject({ Aipic: 11 })

  await tile(page, student.Realname).click()
  await click(page, '删除')
  await expect(
    page.getByText(`还有11幅智能绘画额度，这些额度将会被一起删除无法恢复！确认要删除 "姓名=${student.Realname}"`),
  ).toBeVisible()
})

test('the player and the editors lead back to the same student, tab, folder, page and search', async ({
  page,
  people,
  signIn,
  post,
}) => {
  const pid = await post('author', 'user/getusertree', { body: { id: people.author.ID } })
  const { id: tid } = await post('author', 'sys/insertsys', { body: { pid, title: '识字' } })
  const ids = [await createLesson(post, { Title: '第二课', Seq: 20, itemvs: onePage('河水清清') })]
  for (const title of ['第一课', '春天']) ids.push((await post('author', 'lesson/insertlesson', { body: { title } })).id)
  // All three lessons go into 识字, the folder that treeid0 names below.
  await post('author', 'lesson/movelesson', { body: ids, query: { tid } })
  // The search 课 leaves 第一课 and 第二课 of the three lessons. At one lesson a page, the second page
  // shows only 第二课, so losing any of folder, search, page or page size can change what is listed.
  const place = {
    id: String(people.student.ID),
    realname: '小&明',
    activename: 'forth',
    treeid0: String(tid),
    searchtitle: '课',
    lcurrentpage: '2',
    lpagesize: '1',
  }
  // The name contains an &, which would end the parameter early; URLSearchParams writes it as %26.
  await signIn('author', `/#/userkidlesson?${new URLSearchParams(place)}`)

  for (const [commands, path] of [
    [['播放'], /showlessonread/],
    [['编辑', '内容'], /itemmgmt/],
    [['编辑', '设计'], /itemdesign/],
  ] as const) {
    await tile(page, '第二课').click()
    for (const command of commands) await page.getByRole('button', { name: command, exact: true }).last().click()
    await expect(page).toHaveURL(path)
    // The student's name belongs to the screen being left, so its absence shows that the new one
    // has taken over before 返回 is pressed.
    await expect(page.getByText('学生姓名：')).toBeHidden()
    await click(page, '返回')
    await expect(page.locator('.tile .title')).toHaveText(['第二课'])
    // Compared as an object, the order of the parameters doesn't matter, but one that is missing,
    // added or altered is noticed.
    expect(Object.fromEntries(new URLSearchParams(page.url().split('?')[1]))).toEqual(place)
  }
})

test("a batch of learning steps writes each lesson's own record", async ({ page, signIn, post }) => {
  const create = async (title: string) =>
    (await post('administrator', 'lesson/insertlesson', { body: { title, type: lessonTypes.steps } })).id as number
  const ids = [await create('批量甲'), await create('批量乙')]
  await signIn('administrator', '/#/lessonmgmt')
  await page.getByPlaceholder('标题').fill('批量')
  await click(page, '搜索')
  // Only the two lessons made here may be listed before all are ticked, or the batch would reach
  // others as well.
  await expect(page.locator('tbody tr')).toHaveCount(2)
  await page.getByLabel('全选').click()
  await click(page, '批量')
  await page.getByRole('menuitem', { name: '批量修改环节' }).click()
  await click(page, '创建')
  // The steps start switched on, so one click on each leaves none, and that is refused. 测试 alone
  // is switched on again afterwards.
  for (const step of ['预习', '学习', '复习', '测试', '朗读']) await click(page, step)
  await click(page, '确定')
  await expect(page.getByText('至少选择选择一个环节！')).toBeVisible()
  await click(page, '测试')
  await expectAccessible(page)
  await click(page, '确定')
  await expect(page).toHaveURL(/#\/lessonmgmt/)
  // Each lesson is read by itself, so a record written for just one of them would be noticed. 测试
  // is the fourth step clicked above and sets Step4, while Step1 stays 0.
  for (const lessonid of ids)
    expect(await post('administrator', 'lessonstep/getlessonstep', { body: { lessonid } })).toMatchObject({ Step1: 0, Step4: 1 })
})

test('a premium lesson is not assigned, and without a gateway not sold', async ({ page, people, signIn, post }) => {
  await post('administrator', 'lesson/insertlesson', {
    body: { title: '唐诗', classify: 10, feeid: feeKinds.premium, price: 50 },
  })
  await signIn('author', `/#/userkidlesson?id=${people.student.ID}&realname=小明&activename=fifth&searchtitle=唐诗`)
  await tile(page, '唐诗').click()
  await click(page, '选择')
  await expect(page.getByText('没有设置在线支付，还不能购买，请联系管理员！')).toBeVisible()
  // Asked as the student, the server lists nothing: the refused purchase has left no assignment
  // behind.
  expect(await post('student', 'selectlesson/getselectlessons', { body: { ltitle: '唐诗' } })).toEqual([])
})

test('a lesson that was taken back before the child taps it is refused kindly, and leaves his list', async ({
  page,
  people,
  post,
  signIn,
}) => {
  // Promise.all keeps the order of the titles, so the first id is that of 春天 whichever lesson is
  // finished first.
  const ids = await Promise.all(['春天', '夏天'].map((Title) => createLesson(post, { Title, itemvs: [lessonPage({})] })))
  await post('author', 'selectlesson/insertselectlesson', { body: { ids: ids.join(), userid: people.student.ID } })
  await signIn('student')
  // The list has to be on the screen before the lesson is taken back, so that the child taps a
  // tile that no longer holds.
  await expect(tile(page, '春天')).toBeVisible()
  const rows = await post('author', 'selectlesson/getselectlessons', { body: { userid: people.student.ID } })
  // Taking back works on the assignment, which has an ID of its own, so its row is looked up by
  // the lesson's id.
  const taken = rows.find(({ Lessonid }: { Lessonid: number }) => Lessonid === ids[0])
  await post('author', 'selectlesson/deleteselectlessons', { body: [taken.ID] })
  await tile(page, '春天').click()
  await expect(page.getByText('这一课现在打不开，选别的课吧！')).toBeVisible()
  // 夏天 is awaited first, because a list that is still empty would also pass the check that 春天 is
  // gone.
  await expect(tile(page, '夏天')).toBeVisible()
  await expect(tile(page, '春天')).toBeHidden()
})
