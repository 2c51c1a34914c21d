/*
 * Drives the pages where an author keeps lessons in folders: the folder tree, the tiles with their
 * search and paging, and the management table. Most tests first create folders and lessons by
 * request, then sign in, so that the page loads with them in place. A folder made that way needs
 * the id of the author's tree as its parent, and a lesson takes the folder's id as `classify`.
 * Ticks, the chosen folder and the current page have to survive what happens around them, so many
 * steps check the state left by an earlier one.
 */
import { feeKinds } from '../records/lesson'
import { expectAccessible } from './accessibility'
import { click, tick, tile } from './actions'
import { expect, test } from './start'

test('an author makes a folder, renames it and deletes it', async ({ page, signIn }) => {
  await signIn('author')
  // Locators are looked up anew at each use, so these two serve for whichever folder or dialog is
  // there at the time.
  const tree = page.getByRole('tree')
  const dialog = page.getByRole('dialog')

  await page.getByRole('button', { name: '新建目录' }).click()
  // Escape drops what the input method proposes, and not the dialog.
  await page.getByRole('textbox', { name: '名称' }).dispatchEvent('keydown', { code: 'Escape', isComposing: true })
  // Nothing is typed yet, so the name is refused. The click also proves that the Escape before it
  // left the dialog open.
  await dialog.getByRole('button', { name: '确定' }).click()
  await expect(page.getByText('请填写名称！')).toBeVisible()
  await expectAccessible(page)
  await dialog.getByLabel('名称').fill('识字')
  // Escape during a slow save doesn't hide its result.
  await page.route('**/sys/insertsys*', async (route) => {
    // The request is held until the key has been pressed, so Escape is certain to come before the
    // answer.
    await page.keyboard.press('Escape')
    await route.continue()
  })
  await dialog.getByRole('button', { name: '确定' }).click()
  await tree.getByText('识字').click()

  await tree.getByRole('button', { name: '编辑' }).click()
  await dialog.getByLabel('名称').fill('古诗')
  await dialog.getByRole('button', { name: '确定' }).click()
  await expect(tree.getByText('古诗')).toBeVisible()
  await expect(tree.getByText('识字')).toBeHidden()

  // The buttons of a folder belong to the one pointed at or chosen.
  await tree.getByText('古诗').hover()
  await tree.getByRole('button', { name: '删除' }).click()
  await page.getByRole('button', { name: '确定' }).click()
  await expect(tree.getByText('古诗')).toBeHidden()
})

test('a folder is chosen and changed by keyboard', async ({ page, people, signIn, post }) => {
  const pid = await post('author', 'user/getusertree', { body: { id: people.author.ID } })
  await post('author', 'sys/insertsys', { body: { pid, title: '识字' } })
  await signIn('author')
  await page.getByRole('tree').getByText('识字').waitFor()
  // Focus starts on the button just before the tree, so that a single Tab enters it.
  await page.getByRole('button', { name: '收起目录' }).focus()
  for (const key of ['Tab', 'ArrowDown', 'ArrowDown', 'Enter']) await page.keyboard.press(key)
  // The folder has to be the current one before Tab moves on to its buttons; the third stop opens
  // the dialog for changing it.
  await expect(page.getByRole('treeitem', { name: '识字' })).toHaveClass(/is-current/)
  for (const key of ['Tab', 'Tab', 'Tab', 'Enter']) await page.keyboard.press(key)
  await expect(page.getByRole('textbox', { name: '名称' })).toHaveValue('识字')
})

test('tab, folder, search and page of the catalogue stand in the address', async ({ page, people, signIn, post }) => {
  const pid = await post('author', 'user/getusertree', { body: { id: people.author.ID } })
  const { id } = await post('author', 'sys/insertsys', { body: { pid, title: '识字' } })
  // With 20 tiles to a page, 21 matching lessons leave exactly one for page two. `seq` fixes the
  // order, so that one is 第21课.
  for (let i = 1; i <= 21; i++) await post('author', 'lesson/insertlesson', { body: { title: `第${i}课`, classify: id, seq: i } })
  // Has no 课 in its title. If the search were lost on reload, page two would show two lessons
  // instead of one.
  await post('author', 'lesson/insertlesson', { body: { title: '春天', classify: id } })

  await signIn('author')
  const tiles = page.locator('.tile .title')
  await page.getByRole('tree').getByText('识字').click()
  await page.getByLabel('查询条件').fill('课')
  await page.getByRole('button', { name: '搜索' }).click()
  await expect(tiles).toHaveCount(20)
  await page.getByRole('button', { name: '下一页' }).click()
  await expect(tiles).toHaveText(['第21课'])

  // The page starts from nothing but must come back to the same folder, search and page.
  await page.reload()
  await expect(tiles).toHaveText(['第21课'])
  await expect(page.getByLabel('查询条件')).toHaveValue('课')
  await expect(page.getByRole('treeitem', { name: '识字' })).toHaveClass(/is-current/)

  // a phone held sideways
  await page.setViewportSize({ width: 844, height: 390 })
  // On a screen this low, at least half of the tile must still be in view.
  await expect(page.locator('.tile')).toBeInViewport({ ratio: 0.5 })
  await expect(page.getByRole('button', { name: '批量删除' })).toBeHidden()
  // A click on the tile ticks it, and the button for deleting appears with the first tick.
  await tiles.click()
  await expect(page.getByRole('button', { name: '批量删除' })).toBeVisible()
})

test('the first lesson of a new author needs a folder, and is designed next', async ({ page, signIn }) => {
  await signIn('author', '/#/homeuser?treeid0=0')
  // Has to be exact, as 新建目录 contains the same word.
  const create = page.getByRole('button', { name: '新建', exact: true })
  await create.click()
  await expect(page.getByText('请选择一个目录！')).toBeVisible()
  await click(page, '新建目录')
  await page.getByLabel('名称').fill('古诗')
  await click(page, '确定')
  // The new folder is chosen without a click, which is why the second try at a lesson gets past
  // the message above.
  await expect(page.getByRole('treeitem', { name: '古诗' })).toHaveClass(/is-current/)
  await create.click()
  const lesson = page.getByRole('dialog', { name: '新建课程' })
  await lesson.getByLabel('标题', { exact: true }).fill('咏鹅')
  await lesson.getByRole('button', { name: '确定' }).click()
  await page.getByRole('dialog', { name: '选择操作：咏鹅' }).getByRole('button', { name: '设计' }).click()
  await expect(page).toHaveURL(/itemdesign/)
})

test('only the page shown is fetched; ticks outlast it, and the page before takes the place of one that is gone', async ({
  page,
  signIn,
  post,
}) => {
  // Two to a page, five lessons make the pages 1–2, 3–4 and 5, and the test starts on the third.
  for (const n of [1, 2, 3, 4, 5]) await post('author', 'lesson/insertlesson', { body: { title: `第${n}课`, seq: n } })
  const titles = page.locator('.tile .title')
  // Checks the names in the dialog before confirming, in the order of ticking: 第5课 comes before
  // 第3课 although it stands later in the list.
  const removeTicked = async (names: string) => {
    await click(page, '批量删除')
    await expect(page.getByRole('dialog')).toContainText(names)
    await page.getByRole('dialog').getByRole('button', { name: '确定' }).click()
  }
  await signIn('author', '/#/homeuser?lpagesize=2&lcurrentpage=3')
  await expect(titles).toHaveText(['第5课'])
  await tile(page, '第5课').click()
  // Listens before the click, or a quick answer could be missed. Its two rows show that the server
  // sent one page and not all five lessons.
  const turned = page.waitForResponse(/getlessons/)
  await page.getByRole('button', { name: '上一页' }).click()
  expect((await (await turned).json()).rows).toHaveLength(2)
  await expect(titles).toHaveText(['第3课', '第4课'])
  await tile(page, '第3课').click()
  // 第5课 was ticked on page three and is out of sight by now, yet it is deleted along with 第3课.
  await removeTicked('第5课、第3课')
  // Lessons 1, 2 and 4 remain, so page two still exists and holds 第4课.
  await expect(titles).toHaveText(['第4课'])
  await tile(page, '第4课').click()
  await removeTicked('第4课')
  // Without 第4课 there is no page two any more, so page one is shown instead of an empty list.
  await expect(titles).toHaveText(['第1课', '第2课'])
})

test('the menu of a new lesson opens even if a search hides the lesson', async ({ page, people, signIn, post }) => {
  const pid = await post('author', 'user/getusertree', { body: { id: people.author.ID } })
  const { id } = await post('author', 'sys/insertsys', { body: { pid, title: '识字' } })
  await post('author', 'lesson/insertlesson', { body: { title: '第一课', classify: id } })
  // The search for 课 is on from the start, so the lesson 春天 made below never appears among the
  // tiles.
  await signIn('author', `/#/homeuser?treeid0=${id}&searchtitle=课`)
  await page.getByRole('button', { name: '新建', exact: true }).click()
  await page.getByLabel('标题', { exact: true }).fill('春天')
  await page.getByRole('button', { name: '确定' }).click()
  await expect(page.getByRole('dialog', { name: '选择操作：春天' })).toBeVisible()
  await expect(page.locator('.tile .title')).toHaveText(['第一课'])
})

test('a lesson of the platform becomes a favourite, once, and a copy of an author without folders', async ({
  page,
  signIn,
  post,
}) => {
  await post('administrator', 'lesson/insertlesson', { body: { title: '猴子捞月', classify: 10, feeid: feeKinds.public } })
  await signIn('author', '/#/homeuser?activename=fifth')
  // The second round must report success like the first without adding a second favourite; the
  // single tile below checks that.
  for (let time = 0; time < 2; time++) {
    await page.getByRole('button', { name: '猴子捞月' }).click()
    await page.getByRole('button', { name: '收藏', exact: true }).click()
    await expect(page.getByText('选择成功！')).toBeVisible()
    // The message is closed and gone before the next round, which would otherwise take the old one
    // for its own.
    await page.locator('.el-message__closeBtn').click()
    await expect(page.getByText('选择成功！')).toBeHidden()
  }
  await page.getByRole('button', { name: '收藏课程' }).click()
  await expect(page.locator('.tile .title')).toHaveText(['猴子捞月'])
  await page.getByRole('button', { name: '猴子捞月' }).click()
  await page.getByRole('button', { name: '复制', exact: true }).click()
  await expect(page.getByText('拷贝成功！')).toBeVisible()
  await page.getByRole('button', { name: '制作课件' }).click()
  // This author has made no folder, so the copy is found under 未分类.
  await page.getByRole('tree').getByText('未分类').click()
  await expect(page.getByRole('heading', { name: '未分类' })).toBeVisible()
  await expect(page.locator('.tile .title')).toHaveText(['猴子捞月'])

  await page.goto('/#/lessonmgmt')
  const ticks = page.getByLabel(/^选择 \d+$/)
  // The click needs exactly one match: the copy is the single lesson in the table. Copying it
  // there makes two.
  await ticks.click()
  await page.getByRole('button', { name: '复制', exact: true }).click()
  await expect(ticks).toHaveCount(2)
})

test('lessons stay ticked while a folder is made for them', async ({ page, people, signIn, post }) => {
  const pid = await post('author', 'user/getusertree', { body: { id: people.author.ID } })
  const { id: classify } = await post('author', 'sys/insertsys', { body: { pid, title: '识字' } })
  const { id } = await post('author', 'lesson/insertlesson', { body: { title: '春天', classify } })
  await signIn('author', '/#/lessonmgmt')
  await tick(page, id)
  await click(page, '新建目录')
  await page.getByRole('dialog').getByLabel('名称').fill('古诗')
  await click(page, '确定')
  // Moves whatever is ticked, so it depends on the tick having outlived the reloading of the
  // folders.
  await click(page, '移动')
  await page.getByRole('dialog', { name: '选择目录' }).getByText('古诗').click()
  await click(page, '确定')
  await expect(page.getByRole('row', { name: '春天' })).toContainText('古诗')
})
