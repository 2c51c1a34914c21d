import type { Page } from '@playwright/test'
import { pageTypes } from '../records/item'
import { answerKinds, displays, uses } from '../records/item0'
import { createLesson, element, lessonPage, picture, sound, uploadSoundEffects } from './reader/lessons'
import { installFakePlayback } from './reader/player'
import { expect, test } from './start'

/** Returns numbers from 0 to 1 that are the same in every run. */
function randomFrom(seed: number) {
  let state = seed
  return () => (state = (state * 48271) % 2147483647) / 2147483647
}

const withSound = {
  get Aufilecontent() {
    return sound(0.1)
  },
}
const word = (Title: string, more = {}) => element({ Title, ...withSound, ...more })
const right = { Correct: answerKinds.right }
const shown = (Title: string, more = {}) =>
  word(Title, { Static: uses.static, Txtpic: displays.picture, Picfilecontent: picture(Title), ...more })

/** A poem that is higher than the window. */
function poem() {
  const page = lessonPage({
    Title: '诗',
    ...withSound,
    elements: ['春眠不觉晓', '处处闻啼鸟', '夜来风雨声'].map((each) => word(each)),
  })
  page.itemvs!.forEach((line, i) => Object.assign(line, { Top0: i * 40, Top1: i * 40 }))
  return page
}

/** A page of every kind, with everything that a child can do. */
const pages = () => [
  poem(),
  lessonPage({
    Title: '哪是花？',
    Type: pageTypes.choice,
    ...withSound,
    elements: [word('花', right), word('草', { Correct: 0 })],
  }),
  lessonPage({ Title: '排一排', Type: pageTypes.ordering, elements: ['我', '爱', '你'].map((each) => word(each, right)) }),
  lessonPage({ Title: '填一填', Type: pageTypes.relation, Content: '大,小', elements: [word('【?】象', { Content: '大' })] }),
  // The bird is tapped, and its picture flies to both nests.
  lessonPage({
    Type: pageTypes.free,
    elements: [
      word('鸟', { Content: '鸟', Piclink: 3, Txtpic: displays.picture, Picfilecontent: picture('鸟'), Left0: 5 }),
      shown('左', { Content: '鸟', Left0: 40 }),
      shown('右', { Content: '鸟', Left0: 70 }),
    ],
  }),
  lessonPage({ elements: [word('再见')] }),
]

/** Taps somewhere on the page, as a child does who doesn't read. */
async function tapAnywhere(page: Page, random: () => number) {
  const targets = page.locator('.page :is(.element-face, .item-card), .answer-key, .page-navigation button, .way-on')
  const visible = await targets.filter({ visible: true }).all()
  const box = await visible[Math.floor(random() * visible.length)]?.boundingBox()
  if (box) await page.mouse.click(box.x + box.width * random(), box.y + box.height * random())
}

/** The right answers of all pages, each with what is tapped for it. */
const answers = ['花', '我', '爱', '你', '?象', '大', '鸟']

for (const seed of [1, 2, 3])
  test(`a child who taps anywhere gets on, and to the end (${seed})`, async ({ page, people, post, signIn }) => {
    const lid = await createLesson(post, { ...(await uploadSoundEffects(post)), itemvs: pages() })
    await post('author', 'selectlesson/insertselectlesson', { body: { ids: lid, userid: people.student.ID } })
    const { run } = await installFakePlayback(page, await post('author', 'lesson/getlesson', { body: { id: lid } }))
    await signIn('student', `/#/showlessonread?lid=${lid}&from=userlesson`)
    const way = page.locator('.way-on')
    await expect(way).toHaveText('开始')
    const random = randomFrom(seed)
    for (let taps = 0; taps < 40; taps++) {
      await tapAnywhere(page, random)
      await run(random() * 2)
      for (const read of await page.locator('.effect-face').all()) await expect(read).toBeInViewport({ ratio: 1 })
    }

    // From here on he only does what the page shows or asks.
    const results = () => post('author', 'lesson/getresults', { body: { userid: people.student.ID, lessonid: lid } })
    await expect(async () => {
      const questions = page.getByRole('dialog').filter({ visible: true, hasNot: page.locator('.answer-key') })
      if (await questions.count()) await questions.getByRole('button').last().click()
      // While his work is being saved, it is covered, and then gone.
      else if (await way.isVisible()) await way.click({ timeout: 1000 }).catch(() => undefined)
      else
        for (const answer of answers) {
          const shown = page.getByText(answer, { exact: true }).or(page.getByRole('button', { name: answer, exact: true }))
          if (await shown.first().isVisible())
            await shown
              .first()
              .click({ timeout: 1000 })
              .catch(() => undefined)
          await run(1)
        }
      await run(5)
      // The last way on leads out, and what he has done is saved on the way.
      expect(await results()).toHaveLength(1)
    }).toPass({ intervals: [0] })
  })
