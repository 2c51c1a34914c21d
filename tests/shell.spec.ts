/*
 * Drives the app's frame as a visitor would: registering, signing in and out, sessions that end,
 * backgrounds, screens whose scripts come late or fail, the browser's history and its tab title.
 * Timing is steered with routes that hold, refuse or drop a request, and the outcome is read from
 * the screen, the address, storage or an endpoint. A route has to be set before the step that
 * sends its request, and a held request stays pending until the test continues it. The server
 * belongs to one test alone, so an account changed here doesn't show in the next.
 */
import type { Route } from '@playwright/test'
import { pageTypes } from '../records/item'
import { feeKinds, lessonTypes } from '../records/lesson'
import { expectAccessible } from './accessibility'
import { click } from './actions'
import { createLesson, element, lessonPage } from './reader/lessons'
import { expect, test } from './start'

test('somebody registers, comes back signed in, signs out, and leaves nothing to the next', async ({ page }) => {
  await page.goto('/')
  await page.getByRole('link', { name: '注册' }).click()
  await page.getByLabel('姓名').fill('李老师')
  await page.getByLabel('用户名').fill('li')
  await page.getByLabel('密码').fill('春天来了')
  await page.getByRole('button', { name: '注册' }).click()
  await expect(page.getByRole('alert')).toHaveText('用户名不能少于4位！')
  // The next error takes the place of the last one.
  await page.getByLabel('用户名').fill('author')
  await page.getByRole('button', { name: '注册' }).click()
  await expect(page.getByRole('alert').filter({ hasText: '不能少于' })).toBeHidden()
  await expect(page.getByRole('alert')).toHaveText('用户名已存在！')
  // The field at fault is both marked invalid and focused, and its value tells which field that
  // is.
  await expect(page.locator('[aria-invalid=true]:focus')).toHaveValue('author')
  await expectAccessible(page)
  await page.getByLabel('用户名').fill('lilaoshi')
  await page.getByRole('button', { name: '注册' }).click()
  await expect(page).toHaveURL(/homeuser/)
  await page.getByLabel('查询条件').fill('秘密')
  await page.getByRole('button', { name: '搜索' }).click()

  // This loads the app afresh, so coming back to homeuser shows that the session was stored and
  // not just held in memory.
  await page.goto('/')
  await expect(page).toHaveURL(/homeuser/)
  await page.getByRole('button', { name: '菜单' }).click()
  await expect(page.getByRole('dialog')).toContainText('李老师')
  await page.getByRole('button', { name: '退出登录' }).click()

  await expect(page).toHaveURL(/#\/home$/)
  await expect(page.getByRole('link', { name: '登录' })).toBeVisible()
  // As JSON, a storage shows its keys as well as its values, so a key named Token is caught even
  // if its value is empty.
  expect(await page.evaluate(() => JSON.stringify(localStorage) + JSON.stringify(sessionStorage))).not.toMatch(/李老师|Token/)
  // Typing the address of a signed-in screen doesn't help either: the guest is sent back to the
  // public home.
  await page.goto('/#/homeuser')
  await expect(page).toHaveURL(/#\/home$/)
})

test('a wrong password is told and leaves what was typed', async ({ page }) => {
  await page.goto('/#/login')
  await page.getByLabel('用户名').fill('author')
  await page.getByLabel('密码').fill('forgotten')
  // Filling a field also focuses it, so Enter is pressed in the password field and submits the
  // form.
  await page.keyboard.press('Enter')
  await expect(page.getByText('用户名或密码错误！')).toBeVisible()
  await expect(page.getByLabel('用户名')).toHaveValue('author')

  await page.getByLabel('密码').fill('author')
  await page.keyboard.press('Enter')
  await expect(page).toHaveURL(/homeuser/)
})

// With "as const" each name keeps its literal type, which signIn needs to look up the prepared
// account.
for (const [who, greeting] of [
  ['administrator', '管理员，您好！'],
  ['author', '制作课件'],
  ['student', '小明，今天读哪一课？'],
] as const) {
  test(`the ${who} lands on a home of his own`, async ({ page, signIn }) => {
    await signIn(who)
    await expect(page.getByText(greeting).first()).toBeVisible()
    // An address that no screen answers to leads home too, instead of leaving an empty page.
    await page.goto('/#/no-such-screen')
    await expect(page).toHaveURL(/#\/home/)
    await expectAccessible(page)
  })
}

test('each screen has another background', async ({ page, signIn }) => {
  // The init script runs before the app's own scripts. With the random number fixed at 0, a
  // different picture can't be owed to chance, so it has to come from the change of screen.
  await page.addInitScript(() => void (Math.random = () => 0))
  await signIn('author', '/#/kidmgmt')
  const background = page.locator('.screen-frame > .background')
  const first = await background.getAttribute('src')
  await page.getByRole('link', { name: '课程', exact: true }).click()
  await expect(page).toHaveURL(/homeuser/)
  await expect(background).not.toHaveAttribute('src', first!)
})

test("a screen keeps its background while it loads, and one that can't be loaded leaves no broken picture", async ({
  page,
  signIn,
}) => {
  await page.addInitScript(() => void (Math.random = () => 0))
  // A gate for the route below. The promise runs its function at once, so load is already the
  // resolver when the first request arrives, and calling it lets the waiting request go on.
  let load = () => {}
  const loaded = new Promise<void>((resolve) => (load = resolve))
  await page.route('**/sys/getvaluesyss*', async (route) => {
    // The start asks for several lists at once, the screen for one.
    if (route.request().postDataJSON().id) await loaded
    await route.continue()
  })
  await signIn('author', '/#/userfilmlesson')
  const background = page.locator('.screen-frame > .background')
  // Read while the screen's own request is still held, then compared with the picture once the
  // screen has its data.
  const first = await background.getAttribute('src')
  load()
  await expect(page.getByRole('button', { name: '播放电影' })).toBeVisible()
  await expect(background).toHaveAttribute('src', first!)

  // Pictures fail from here on. The element stays in the page but is hidden, so the browser shows
  // no sign of a broken picture.
  await page.route('**/Pictures/**', (route) => route.abort())
  await page.getByRole('link', { name: '课程', exact: true }).click()
  await expect(page).toHaveURL(/homeuser/)
  await expect(background).toBeAttached()
  await expect(background).toBeHidden()
})

test('a save whose sign-in has ended goes on after the password, and who declines can sign in anew', async ({
  page,
  people,
  signIn,
  post,
}) => {
  const { ID, Realname } = people.author
  // Unregistering the account and registering it again makes the server refuse the session the
  // page holds, while the password still works. The calls are awaited one by one, since the
  // account has to end up registered.
  const endSessions = async () => {
    for (const endpoint of ['user/unregisteruser', 'user/reregisteruser'])
      await post('administrator', endpoint, { body: { id: ID } })
  }
  await signIn('author', '/#/account')
  // The form has to be filled before the sessions end; otherwise reading the account would already
  // be refused, and not the save.
  await expect(page.getByLabel('姓名')).toHaveValue(Realname)
  await endSessions()
  await page.getByLabel('姓名').fill('王校长')
  await page.getByRole('button', { name: '保存' }).click()
  const dialog = page.getByRole('dialog', { name: '请重新登录' })
  await dialog.getByLabel('密码').fill('author')
  await expectAccessible(page)
  // Somebody else signs in in another tab.
  await page.evaluate((id) => localStorage.setItem('ID', id), String(people.student.ID))
  // Listening starts before Enter is pressed, because a response that came earlier would be
  // missed.
  const loaded = page.waitForResponse(/user\/getuser/)
  await page.keyboard.press('Enter')
  await expect(dialog).toBeHidden()
  await loaded
  // The sign-in in this tab has put the author's ID back over the one the other tab wrote.
  expect(await page.evaluate(() => localStorage.getItem('ID'))).toBe(String(ID))
  // The name was typed before the password was asked for, and it has reached the server without a
  // second press of 保存.
  expect((await post('administrator', 'user/getuser', { body: { id: ID } })).Realname).toBe('王校长')

  // This time the sign-in is declined. The typed name stays in the form, and because it is
  // unsaved, leaving the screen asks about it first.
  await endSessions()
  await page.getByLabel('姓名').fill('王主任')
  await page.getByRole('button', { name: '保存' }).click()
  await dialog.getByRole('button', { name: '取消' }).click()
  await expect(page.getByText('原登录已失效，请重新登录！')).toBeVisible()
  await expect(page.getByLabel('姓名')).toHaveValue('王主任')
  await page.getByRole('link', { name: '学生管理' }).click()
  await page.getByRole('button', { name: '不保存' }).click()
  await expect(page.getByRole('banner').getByRole('link', { name: '登录' })).toBeVisible()
})

test('where the browser blocks all storage, one can sign in and play', async ({ page, post }) => {
  const lid = await createLesson(post, { itemvs: [lessonPage({ elements: [element({ Title: '小草' })] })] })
  await page.addInitScript(() => {
    // The getter throws, so merely naming window.localStorage fails, before any of its methods is
    // called.
    const get = () => {
      throw new DOMException('Access is denied for this document.', 'SecurityError')
    }
    for (const name of ['localStorage', 'sessionStorage', 'indexedDB']) Object.defineProperty(window, name, { get })
  })
  // Scripts under assets are refused while other files there pass, so the message has to appear
  // without any of those scripts.
  await page.route('**/assets/*', (route) => (route.request().resourceType() === 'script' ? route.abort() : route.continue()))
  await page.goto('/#/login')
  await expect(page.getByText('网页没有打开。请检查网络，然后刷新。')).toBeVisible()
  await page.unrouteAll()
  // Lifting the routes doesn't repeat what has failed, so the page is loaded once more.
  await page.reload()
  await page.getByLabel('用户名').fill('author')
  await page.getByLabel('密码').fill('author')
  await page.keyboard.press('Enter')
  await expect(page).toHaveURL(/homeuser/)
  // With storage blocked, the session can't have been kept there. Changing the hash keeps the page
  // and its memory, where going to a new address could lose the sign-in.
  await page.evaluate((id) => (location.hash = `#/showlessonread?lid=${id}`), lid)
  await expect(page.getByText('小草')).toBeVisible()
  await click(page, '保存成绩')
  await click(page, '确定')
  await expect(page.getByText('成绩保存成功！')).toBeVisible()
})

test("signing out doesn't depend on an answer of the server", async ({ page, signIn }) => {
  await signIn('student')
  // The handler neither answers nor continues, so the logout request stays pending until the test
  // ends.
  await page.route('**/user/logout', () => {})
  await page.getByRole('button', { name: '菜单' }).click()
  await page.getByRole('button', { name: '退出登录' }).click()
  await expect(page.getByRole('banner').getByRole('link', { name: '登录' })).toBeVisible()
})

test('an account is changed by its owner, and left without a question before it is there', async ({ page, signIn, post }) => {
  // The $ limits this to addresses that end in getuser; requests such as getusertree still get
  // their answer.
  await page.route(/getuser$/, () => undefined)
  const asked = page.waitForRequest(/getuser$/)
  await signIn('author', '/#/account')
  // Once the request is out and unanswered, the form is known to be waiting for its account when
  // the screen is left.
  await asked
  await page.goto('/#/homeuser')
  // The title changes only if no question holds the visitor back: an account that hasn't arrived
  // doesn't count as edited.
  await expect(page).toHaveTitle(/课程/)
  await page.unrouteAll()
  await page.goto('/#/account')
  await page.getByLabel('姓名').fill('王校长')
  await page.getByRole('button', { name: '保存' }).click()
  await expect(page.getByText('更新成功！')).toBeVisible()
  const [account] = await post('author', 'user/getusers')
  expect(account.Realname).toBe('王校长')
})

test('a guest plays a lesson, shares its link, and comes back to where he was', async ({ page, context, server, post }) => {
  await context.grantPermissions(['clipboard-read', 'clipboard-write'])
  const lesson = { title: '春天来了', type: lessonTypes.pages, feeid: feeKinds.public, classify: 10 }
  const { id } = await post('administrator', 'lesson/insertlesson', { body: lesson })
  await post('administrator', 'lesson/insertitem', { body: { lid: id, pid: 0, title: '一', type: pageTypes.reading } })
  // The search in the address has to survive the visit to the lesson: the last line looks for it
  // in the search box.
  await page.goto('/#/home?searchtitle=春天')
  await page.getByRole('link', { name: '春天来了' }).click()
  await expect(page).toHaveURL(/showlessonread/)

  await page.getByRole('button', { name: '分享链接' }).click()
  await page.getByRole('button', { name: '确定' }).click()
  await expect(page.getByText('已经将课程链接复制到裁剪板！')).toBeVisible()
  // Reading the clipboard needs a permission of its own, which is why two are granted above.
  const link = await page.evaluate(() => navigator.clipboard.readText())
  expect(link).toBe(`${server}/#/showlessonread?lid=${id}&from=homelesson`)

  await page.getByRole('button', { name: '返回' }).click()
  await expect(page.getByPlaceholder('找一课')).toHaveValue('春天')
})

test('a page that is older than its server fetches the next screen anew', async ({ page }) => {
  await page.goto('/')
  await page.getByRole('button', { name: '菜单' }).waitFor()
  // The script is missing once, as when the server has replaced its files since the page was
  // opened. With times set to 1 the next attempt gets through.
  await page.route('**/assets/LoginScreen*', (route) => route.fulfill({ status: 404 }), { times: 1 })
  await page.getByRole('link', { name: '登录' }).click()
  await expect(page.getByLabel('用户名')).toBeVisible()
})

test('the spinner shows while a screen is fetched over a slow line', async ({ page }) => {
  await page.goto('/#/login')
  // The route handler is the promise's own resolver, so awaiting the promise yields the Route, and
  // the script stays held until continue is called on it. A handler that runs once leaves later
  // requests alone.
  const held = new Promise<Route>((resolve) => void page.route('**/assets/RegisterScreen*.js', resolve, { times: 1 }))
  await page.getByRole('banner').getByRole('link', { name: '注册' }).click()
  const request = await held
  await expect(page.getByRole('status', { name: '请稍候' })).toBeVisible()
  await request.continue()
  await expect(page.getByLabel('姓名')).toBeVisible()
  await expect(page.getByRole('status', { name: '请稍候' })).toBeHidden()
})

test('whoever taps 登录 while the first screen is fetched signs in', async ({ page }) => {
  const held = new Promise<Route>((resolve) => void page.route('**/assets/HomeLesson*.js', resolve, { times: 1 }))
  await page.goto('/')
  const request = await held
  await expect(page.getByRole('status', { name: '请稍候' })).toBeVisible()
  await page.getByRole('link', { name: '登录' }).click()
  await expect(page.getByLabel('用户名')).toBeVisible()
  // The script of the first screen arrives only now, after the visitor has moved on. The login
  // form has to stay where it is.
  await request.continue()
  await expect(page.getByLabel('用户名')).toBeVisible()
})

test('an address typed while the first screen is fetched is followed', async ({ page }) => {
  const held = new Promise<Route>((resolve) => void page.route('**/assets/LoginScreen*.js', resolve, { times: 1 }))
  await page.goto('/#/login')
  const request = await held
  // A new hash acts like an address typed into the bar: the page isn't reloaded, and the login
  // script is still on its way.
  await page.evaluate(() => (location.hash = '/register'))
  await expect(page.getByLabel('姓名')).toBeVisible()
  await request.continue()
  await expect(page).toHaveURL(/register/)
  await expect(page.getByLabel('姓名')).toBeVisible()
})

test("an error doesn't follow the browser's back button to the next screen", async ({ page }) => {
  await page.goto('/#/login')
  await page.getByRole('banner').getByRole('link', { name: '注册' }).click()
  await page.getByLabel('姓名').fill('李老师')
  await page.getByLabel('用户名').fill('author')
  await page.getByLabel('密码').fill('春天来了')
  await expect(page.getByLabel('请稍候')).toBeHidden()
  // The message must not simply run out.
  await page.clock.install()
  // The page's clock jumps a minute ahead, as it can't be set back, and stops there. Its timers
  // then fire only when runFor moves it on.
  await page.clock.pauseAt(Date.now() + 60_000)
  await page.getByRole('button', { name: '注册' }).click()
  await expect(page.getByRole('alert')).toHaveText('用户名已存在！')
  await page.goBack()
  await expect(page.getByLabel('姓名')).toBeHidden()
  // A second of page time lets timers set by the change of screen fire; with the clock stopped
  // they would wait forever.
  await page.clock.runFor(1000)
  await expect(page.getByRole('alert')).toBeHidden()
})

test("the browser's back button closes questions and the menu, and the keys work again", async ({ page, signIn, post }) => {
  // Spreading the text gives two pages, 春 and 夏, each with one item of the same name, so the
  // visible text tells which page is open.
  const lid = await createLesson(post, {
    itemvs: [...'春夏'].map((Title) => lessonPage({ Title, elements: [element({ Title })] })),
  })
  await signIn('author', '/#/homeuser')
  await page.getByLabel('查询条件').waitFor()
  await page.evaluate((hash) => (location.hash = hash), `/showlessonread?lid=${lid}`)
  await click(page, '分享链接')
  await expect(page.getByRole('dialog')).toBeVisible()
  // One step back closes the question and leaves the lesson as well, as the search box shows.
  // Going forward then opens the lesson again.
  await page.goBack()
  await expect(page.getByRole('dialog')).toBeHidden()
  await expect(page.getByLabel('查询条件')).toBeVisible()
  await page.goForward()
  await expect(page.locator('.page').getByText('春').first()).toBeVisible()
  // Keys have to wait for the lesson's media.
  await expect(async () => {
    await page.keyboard.press('PageDown')
    await expect(page.locator('.page').getByText('夏').first()).toBeVisible({ timeout: 500 })
  }).toPass()

  // The menu is a dialog as well, and one step back has to close it.
  await click(page, '菜单')
  await page.goBack()
  await expect(page.getByRole('dialog')).toBeHidden()
})

test("the browser's tab names the screen, and in a player the lesson", async ({ page, post, signIn }) => {
  const lid = await createLesson(post, { Title: '四季', itemvs: [lessonPage({})] })
  await signIn('author', '/#/kidmgmt')
  await expect(page).toHaveTitle('Qelvo : 学生管理')
  // The from in the address decides where 返回 leads, which the last title confirms.
  await page.goto(`/#/showlessonread?lid=${lid}&from=lessonmgmt`)
  await expect(page).toHaveTitle('Qelvo : 四季')
  await page.getByLabel('返回').click()
  await expect(page).toHaveTitle('Qelvo : 课程管理')
})
