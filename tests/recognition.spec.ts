import type { Page } from '@playwright/test'
import { answerKinds } from '../records/item0'
import { type Lesson, lessonTypes } from '../records/lesson'
import type { Result } from '../records/result'
import { sysNodes } from '../records/sys'
import { penStrokes } from '../server/services/ocr/penStrokes'
import { startOutsideService } from '../server/testing/outsideService'
import { expectAccessible } from './accessibility'
import { click, recordRequests, tile } from './actions'
import { createLesson, element, lessonPage, sound, storeSteps } from './reader/lessons'
import { expect, test } from './start'

test.use({
  launchOptions: async ({ launchOptions }, use) =>
    use({ ...launchOptions, args: ['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream'] }),
})

const exercise = (...titles: string[]): Partial<Lesson> => ({
  Type: lessonTypes.steps,
  Title: '识字',
  Quo: 1,
  itemvs: titles.map((Title) => lessonPage({ Title, elements: [element({ Title, Correct: answerKinds.right })] })),
})

/** Step settings with nothing but the summary, for a child who may not skip. */
const noSteps = { Step1: 0, Step2: 0, Step3: 0, Step4: 0, Step5: 0, Step6: 0, Step7: 0, Skipable: 0 }

/** Writes on the pad, from the place of its first or a later character on. */
async function write(page: Page, text: string, place = 0) {
  await page.locator('.pen-pad').hover()
  const { x, y } = (await page.locator('.pen-pad').boundingBox())!
  for (const [index, character] of [...text].entries())
    for (const stroke of penStrokes(character)) {
      for (const [number, [across, down]] of stroke.entries()) {
        await page.mouse.move(x + 40 + 260 * (place + index) + across / 4, y + 24 + down / 4)
        if (!number) await page.mouse.down()
      }
      await page.mouse.up()
    }
}

/** Hands an answer in, and closes the popup with its face. */
async function expectVerdict(page: Page, face: '答对了' | '答错了', note: string) {
  await click(page, '确定')
  await expect(page.locator('.popup').getByRole('img', { name: face })).toBeVisible()
  await expect(page.locator('.popup')).toContainText(note)
  await page.keyboard.press('Escape')
}

async function record(page: Page) {
  await click(page, '开始录音')
  await expect(page.getByText(/录音时长：(?!0\.[0-4])\d/)).toBeVisible()
}

test('copying is judged by what was written, and the summary shows the writing', async ({ page, post, signIn }) => {
  const lid = await createLesson(post, exercise('天地'))
  await storeSteps(post, lid, { ...noSteps, Step6: 1 })
  await signIn('author', `/#/showlessonreme?lid=${lid}`)
  await click(page, '确定')
  await expect(page.getByText('您没有写字！')).toBeVisible()
  await expectAccessible(page)
  await write(page, '天天')
  await expectVerdict(page, '答错了', '文字识别：天天')

  // Every try begins on a clean pad.
  await write(page, '天天')
  await page.getByText('橡皮擦').click()
  await write(page, '天', 1)
  await page.getByText('触摸屏').click()
  await write(page, '地', 1)
  await write(page, '一')
  await click(page, '撤销')
  await click(page, '清空')
  await click(page, '撤销')
  await expectVerdict(page, '答对了', '文字识别：天地')
  // The question was missed once, so it is asked again.
  await write(page, '天地')
  await expectVerdict(page, '答对了', '文字识别：天地')
  await expect(page.locator('.score')).toHaveText('2/3')
  await expect(page.getByText('成绩保存成功！')).toBeVisible()
  await click(page, '写')
  await expect(page.locator('.medium-view img')).toHaveAttribute('src', /^data:image\/png;base64,/)
})

test('characters that the server can not read are right if their strokes are, and else left to the teacher', async ({
  page,
  post,
  signIn,
}) => {
  const lid = await createLesson(post, exercise('聽', '錢'))
  await storeSteps(post, lid, { ...noSteps, Step6: 1 })
  await signIn('author', `/#/showlessonreme?lid=${lid}`)
  await write(page, '聽')
  await expectVerdict(page, '答对了', '文字识别：聽')
  await write(page, '人')
  await click(page, '确定')
  await expect(page.getByText('写的字留好了，老师会看到！')).toBeVisible()
  await expect(page.locator('.score')).toHaveText(['1/1', '0/0'])
  await expect(page.getByRole('button', { name: '写', exact: true })).toHaveCount(2)
})

test('dictation hides the question, and a child whose writing is never recognised may go on', async ({ page, post, signIn }) => {
  const lesson = exercise('龙', '人')
  Object.assign(lesson.itemvs![0]!, { Aufilecontent: sound(0.2) })
  const lid = await createLesson(post, lesson)
  await storeSteps(post, lid, { ...noSteps, Step7: 1 })
  await signIn('author', `/#/showlessonreme?lid=${lid}`)
  await expect(page.getByText('龙')).toBeHidden()
  for (let attempt = 0; attempt < 3; attempt++) {
    await expect(page.getByRole('button', { name: '下一题' })).toBeHidden()
    await write(page, '人')
    await expectVerdict(page, '答错了', '文字识别：人')
  }
  await click(page, '下一题')
  // Nobody can know a word that has no voice, so it never counts.
  await expect(page.getByRole('button', { name: '再听一遍' })).toBeVisible()
  await write(page, '天')
  await expectVerdict(page, '答错了', '文字识别：天')
  await click(page, '下一题')
  await expect(page.locator('.score')).toHaveText(['0/3', '0/0'])
})

test('on a phone on its side nothing of a panel lies under the bar of steps', async ({ page, post, signIn }) => {
  await page.setViewportSize({ width: 844, height: 390 })
  const lid = await createLesson(post, exercise('天地'))
  await storeSteps(post, lid, { ...noSteps, Step5: 1, Step6: 1, Skipable: 1 })
  await signIn('author', `/#/showlessonreme?lid=${lid}`)
  async function expectAboveBar(selector: string) {
    const { y, height } = (await page.locator(selector).boundingBox())!
    expect(y + height).toBeLessThanOrEqual((await page.locator('.step-navigation').boundingBox())!.y)
  }
  await expectAboveBar('.recording-panel')
  await click(page, '下一环节')
  await click(page, '画笔')
  await expect(page.getByText('橡皮擦')).toBeVisible()
  await expectAboveBar('.writing-panel')
})

test('a recording is kept when the child goes on without handing it in', async ({ page, post, signIn }) => {
  const lid = await createLesson(post, exercise('花'))
  await storeSteps(post, lid, { ...noSteps, Step5: 1, Skipable: 1 })
  await signIn('author', `/#/showlessonreme?lid=${lid}`)
  await record(page)
  await click(page, '下一题')
  await expect(page.getByRole('button', { name: '读', exact: true })).toBeVisible()
})

test('the recording under way is saved with a way out, and by 保存成绩', async ({ page, post, signIn }) => {
  const lid = await createLesson(post, exercise('花'))
  await storeSteps(post, lid, { ...noSteps, Step5: 1, Skipable: 1 })
  const recordings = async () => {
    const records: Result[] = await post('author', 'lesson/getresults', { body: { lessonid: lid } })
    return records.map(({ Result }) => JSON.parse(Result)[0]?.sf.slice(0, 14))
  }
  await signIn('author', '/#/homeuser')
  for (const count of [1, 2]) {
    await page.goto(`/#/showlessonreme?lid=${lid}&from=userlesson`)
    await record(page)
    if (count === 1) await click(page, '保存成绩')
    else {
      await click(page, '返回')
      await expect(page.getByText('这一课的成绩还没有保存')).toBeVisible()
      await click(page, '保存')
    }
    await expect.poll(recordings).toEqual(Array(count).fill('data:audio/wav'))
    await page.goto('/#/homeuser')
    await expect(page.locator('.recording-panel')).toBeHidden()
  }
})

test('what is read aloud is kept where nobody judges it; with a service it earns the smiling face', async ({
  page,
  post,
  signIn,
  people,
}) => {
  const lid = await createLesson(post, exercise('一片花', '她'))
  await storeSteps(post, lid, { ...noSteps, Step5: 1 })
  await signIn('author', `/#/showlessonreme?lid=${lid}`)
  await click(page, '确定')
  await expect(page.getByText('请先录音')).toBeVisible()
  await expectAccessible(page)
  const confirm = page.getByRole('button', { name: '确定', exact: true })
  const place = await confirm.boundingBox()
  await record(page)
  await click(page, '确定')
  await expect(page.getByText('录音留好了，老师会听到！')).toBeVisible()
  // The recording stays with its word, and the buttons in their places.
  await expect(page.getByText('进度：2:1/2')).toBeVisible()
  expect(await confirm.boundingBox()).toEqual(place)
  await click(page, '确定')
  await expect(page.getByText('请先录音').last()).toBeVisible()
  await record(page)

  const service = await startOutsideService()
  service.transcript = '他来了'
  const settings: Record<string, string> = service.settings[sysNodes.speechKeys]!
  for (const { ID, Title } of await post('administrator', 'sys/getvaluesyss', { body: { id: sysNodes.speechKeys } }))
    await post('administrator', 'sys/updatesys', { query: { id0: ID }, body: { vstring: settings[Title] ?? '' } })
  await post('administrator', 'user/updateuser', { query: { id0: people.author.ID }, body: { yysb: 1 } })
  await expectVerdict(page, '答对了', '语音识别：她来了').finally(service.close)
  await expect(page.locator('.score')).toHaveText(['0/0', '1/1'])
  await expect(page.getByRole('button', { name: '读', exact: true })).toHaveCount(2)
})

test.describe('with the sample lessons', () => {
  test.use({ withSamples: true })

  test('a guest is told why nothing is recognised, and finishes the lesson', async ({ page, post }) => {
    const [{ ID }] = await post('administrator', 'lesson/getlessons', { body: { title: '小动物' } })
    await storeSteps(post, ID, { ...noSteps, Step5: 1 })
    await page.goto(`/#/showlessonreme?lid=${ID}&from=homelesson`)
    await record(page)
    await click(page, '确定')
    await expect(page.getByText('注册用户才能使用这项功能，请注册或登录！')).toBeVisible()
    await expect(async () => {
      await page.getByRole('button', { name: '下一题' }).press('Enter')
      await expect(page.locator('.score')).toHaveCount(6, { timeout: 100 })
    }).toPass({ intervals: [0] })
  })

  test('a teacher finds the records under his student, steps through them and deletes the newest', async ({
    page,
    post,
    signIn,
    people,
  }) => {
    const [{ ID: lessonid }] = await post('administrator', 'lesson/getlessons', { body: { title: '大对小' } })
    const { itemvs } = await post('student', 'lesson/getlesson', { body: { id: lessonid } })
    const entry = { id: String(itemvs[1].ID), c: 3, t: 5, sf: '', wf: 'data:image/png;base64,AAAA' }
    for (const result of ['{', JSON.stringify([entry])])
      await post('student', 'lesson/insertresult', { body: { lessonid, result } })
    // The recordings of a whole term would take minutes to load, so the viewer reads one record at a time.
    const requests = recordRequests(page, 'getresults')

    await signIn('author', '/#/kidmgmt')
    await tile(page, people.student.Realname).click()
    await click(page, '查看成绩')
    await click(page, '查看')
    await expect(page.getByText('请选择记录！')).toBeVisible()
    await tile(page, '大对小').click()
    await expectAccessible(page)
    await click(page, '查看')
    await expect(page.locator('.question-score')).toHaveText(['0/0', /3\/5\s*写$/, '0/0'])
    await expectAccessible(page)
    await page.locator('.item-card').first().click()
    await expect(page.locator('.popup')).toHaveAccessibleName('多对少')
    await page.keyboard.press('Escape')
    await click(page, '下一条记录')
    await expect(page.getByText('这条记录已损坏，无法显示。')).toBeVisible()
    for (const body of requests.filter(({ lessonid }) => lessonid)) {
      const records: Result[] = await post('author', 'lesson/getresults', { body })
      expect(records.filter(({ Result }) => Result).length).toBeLessThan(2)
    }

    await page.locator('.screen-heading').getByRole('button', { name: '返回' }).click()
    await page.getByText('选择', { exact: true }).click()
    await click(page, '删除')
    await click(page, '确定')
    await expect(page.getByText('删除成功！')).toBeVisible()
    expect(await post('student', 'lesson/getresults', { body: { lessonid } })).toMatchObject([{ Result: '{' }])
  })
})

test('the designer lays every step out as the player does', async ({ page, post, signIn }) => {
  const lid = await createLesson(post, exercise('天', '地'))
  const layouts: Record<string, unknown[]> = {}
  for (const screen of ['showlessonreme', 'itemdesign']) {
    await signIn('author', `/#/${screen}?lid=${lid}`)
    layouts[screen] = []
    for (const name of ['预习', '学习', '复习', '测试', '朗读', '抄写', '听写', '总结']) {
      await page.getByRole('navigation', { name: '学习环节' }).getByRole('button', { name }).click()
      const parts = page.getByRole('region', { name }).locator('.item-card, .loudspeaker, .answer-panel, .score')
      await parts.first().waitFor()
      await page.evaluate(() => document.fonts.ready)
      layouts[screen].push(await parts.evaluateAll((all) => all.map((part) => JSON.stringify(part.getBoundingClientRect()))))
    }
  }
  expect(layouts.itemdesign).toEqual(layouts.showlessonreme)
  await expectAccessible(page)
  await page.locator('.item-card').last().click()
  await expect(page.getByRole('dialog').getByRole('textbox').first()).toHaveValue('地')
})

test('the text under an element becomes its title', async ({ page, post, signIn }) => {
  const box = { Left0: 10, Width0: 50, Height0: 30, Fsize0: 6 }
  const itemvs = [lessonPage({ elements: [element({ Title: '别的字', ...box }), element({ Title: '春天来了', ...box })] })]
  const lid = await createLesson(post, { itemvs })
  await signIn('author', `/#/itemdesign?lid=${lid}`)
  await click(page, '下一个')
  await click(page, '文字识别')
  await click(page, '识别文字')
  await expect(page.getByRole('textbox', { name: '文字' })).toHaveValue('春天来了')
  await expectAccessible(page)
  await click(page, '更新文字')
  await expect(page.locator('.design-element').first()).toContainText('春天来了')
})
