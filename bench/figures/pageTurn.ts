import type { Page } from '@playwright/test'
import { element, lessonPage } from '../../tests/reader/lessons'
import type { Figure, Fixture } from '../main'
import { medianClickTime, openLesson, takeUpPen } from '../reading'

const toAndFro = Array.from({ length: 60 }, (_, i) => (i % 2 ? '上一页' : '下一页'))

/** Turns to and fro, and returns the median time from the click until the other page is painted. */
const timeTurns = (page: Page) => medianClickTime(page, toAndFro)

/** Opens a page on which Vue replaces 300 plain text boxes at every click. */
async function openBarePage({ browser }: Fixture) {
  const page = await browser.newPage()
  await page.addScriptTag({ path: 'node_modules/vue/dist/vue.runtime.global.prod.js' })
  await page.evaluate(`{
    const { createApp, h, ref } = Vue, turned = ref(0)
    const box = (_, i) => h('div', { style: 'position:absolute;font-size:19px;left:' + 10 * (i % 10) + '%;top:' + 20 * i + 'px' }, '春天来了')
    createApp(() => [
      ['下一页', '上一页'].map((name) => h('button', { 'aria-label': name, onClick: () => turned.value++ })),
      h('div', { key: turned.value }, Array.from({ length: 300 }, box)),
    ]).mount(document.body)
  }`)
  return page
}

/** Two pages of 300 elements are turned, without and with the ink layer. */
export default async function pageTurn(fixture: Fixture): Promise<Figure[]> {
  // Every text and position differs between the pages, so that reusing a DOM node saves no more than it does in a lesson.
  const itemvs = ['春天来了', '小草绿了'].map((Title, shift) => {
    const elementAt = (i: number) => element({ Title, Left0: shift + 10 * (i % 10), Width0: 10, Fsize0: 1.5 })
    return lessonPage({ elements: Array.from({ length: 300 }, (_, i) => elementAt(i)) })
  })
  const page = await openLesson(fixture, { itemvs })
  const plain = await timeTurns(page)
  await takeUpPen(page)
  const inked = await timeTurns(page)
  await page.close()
  const barePage = await openBarePage(fixture)
  const bare = await timeTurns(barePage)
  await barePage.close()
  return [
    { label: 'a page of 300 elements turns', value: plain, unit: 'ms', max: 50 },
    { label: 'the same in hand mode, to 300 bare text boxes', value: inked / bare, unit: '×', max: 2 },
  ]
}
