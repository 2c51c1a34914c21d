import { expect, test } from './start'

test('somebody registers, comes back signed in, signs out, and leaves nothing to the next', async ({ page }) => {
  await page.goto('/')
  await page.getByRole('link', { name: '注册' }).click()
  await page.getByLabel('姓名').fill('李老师')
  await page.getByLabel('用户名').fill('lilaoshi')
  await page.getByLabel('密码').fill('春天来了')
  await page.getByRole('button', { name: '注册' }).click()
  await expect(page).toHaveURL(/homeuser/)
  await page.getByLabel('查询条件').fill('秘密')
  await page.getByRole('button', { name: '搜索' }).click()

  await page.goto('/')
  await expect(page).toHaveURL(/homeuser/)
  await page.getByRole('button', { name: '菜单' }).click()
  await expect(page.getByRole('dialog')).toContainText('李老师')
  await page.getByRole('button', { name: '退出登录' }).click()

  await expect(page).toHaveURL(/#\/home$/)
  await expect(page.getByRole('link', { name: '登录' })).toBeVisible()
  expect(await page.evaluate(() => JSON.stringify(localStorage) + JSON.stringify(sessionStorage))).not.toMatch(/李老师|Token/)
  await page.goto('/#/homeuser')
  await expect(page).toHaveURL(/#\/home$/)
})

test('a wrong password is told and leaves what was typed', async ({ page }) => {
  await page.goto('/#/login')
  await page.getByLabel('用户名').fill('author')
  await page.getByLabel('密码').fill('forgotten')
  await page.keyboard.press('Enter')
  await expect(page.getByText('用户名或密码错误！')).toBeVisible()
  await expect(page.getByLabel('用户名')).toHaveValue('author')

  await page.getByLabel('密码').fill('author')
  await page.keyboard.press('Enter')
  await expect(page).toHaveURL(/homeuser/)
})

for (const [who, greeting] of [
  ['administrator', '管理员，您好！'],
  ['author', '制作课件'],
  ['student', '小明，今天读哪一课？'],
] as const) {
  test(`the ${who} lands on a home of his own`, async ({ page, signIn }) => {
    await signIn(who)
    await expect(page.getByText(greeting)).toBeVisible()
  })
}

test('an account is changed by its owner', async ({ page, signIn, post }) => {
  await signIn('author', '/#/account')
  await page.getByLabel('姓名').fill('王校长')
  await page.getByRole('button', { name: '保存' }).click()
  await expect(page.getByText('更新成功！')).toBeVisible()
  const [account] = await post('author', 'user/getusers')
  expect(account.Realname).toBe('王校长')
})
