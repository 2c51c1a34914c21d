import { pathToFileURL } from 'node:url'
import { css, outline } from '../../client/play/styles'
import { fontFamily } from '../../records/fonts'
import { element, lessonPage } from '../../tests/reader/lessons'
import type { Figure, Fixture } from '../main'
import { median } from '../median'
import { medianClickTime, openLesson, takeUpPen } from '../reading'

const turns = 10
const forthAndBack = ['下一页', '上一页'].flatMap((label) => Array<string>(turns).fill(label))
const rounds = 7

const characters = '春天来了小草绿花儿开山水日月人口手大上下'
/** Returns a different text of four characters for every number below 160,000. */
const textOf = (n: number) => [1, 20, 400, 8000].map((place) => characters[Math.floor(n / place) % 20]).join('')

/**
 * Pages of 300 texts, all within the window; measures are in percent of its width. Texts and positions differ from page to
 * page, so that reused DOM nodes and the browser's cache of shaped text save no more than they do in a lesson.
 */
const pages = Array.from({ length: turns + 1 }, (_, page) =>
  Array.from({ length: 300 }, (_, i) => ({
    Title: textOf(47 * (300 * page + i)),
    Left0: (page % 2) + 6.5 * (i % 15),
    Top0: (page % 2) + 2.4 * Math.floor(i / 15),
  })),
)

/**
 * Opens a page on which Vue replaces the same texts, as plain boxes, at every click. They look the same too, because
 * the reader's outline and its web font of 250 subsets take their time whoever renders them.
 */
async function openBarePage({ browser }: Fixture) {
  const page = await browser.newPage()
  await page.goto(pathToFileURL('node_modules/lxgw-wenkai-screen-web/lxgwwenkaigbscreen/result.min.css').href)
  const look = css({ fontFamily: fontFamily(''), ...outline('#fff', 1) })
  await page.setContent(`<link rel="stylesheet" href="result.min.css"><body style="${look}">`)
  await page.addScriptTag({ path: 'node_modules/vue/dist/vue.runtime.global.prod.js' })
  await page.evaluate(`{
    const { createApp, h, ref } = Vue, shown = ref(0), pages = ${JSON.stringify(pages)}
    const box = ({ Title, Left0, Top0 }) => h('div', { style: 'position:absolute;font-size:19px;left:' + Left0 + 'vw;top:' + Top0 + 'vw' }, Title)
    createApp(() => [
      h('button', { 'aria-label': '下一页', onClick: () => shown.value++ }),
      h('button', { 'aria-label': '上一页', onClick: () => shown.value-- }),
      h('div', { key: shown.value }, pages[shown.value].map(box)),
    ]).mount(document.body)
  }`)
  return page
}

/** The pages are turned without and with the ink layer. */
export default async function pageTurn(fixture: Fixture): Promise<Figure[]> {
  const itemvs = pages.map((texts) => ({
    ...lessonPage({}),
    itemvs: texts.map((text, i) => element({ ...text, Seq: i + 1, Width0: 6.5, Height0: 2, Fsize0: 1.5 })),
  }))
  const page = await openLesson(fixture, { itemvs })
  const barePage = await openBarePage(fixture)
  const plain = await medianClickTime(page, [...forthAndBack, ...forthAndBack, ...forthAndBack])
  await takeUpPen(page)
  // Both are timed in turns, so that a busy moment of the machine slows them alike.
  const ratios: number[] = []
  while (ratios.length < rounds)
    ratios.push((await medianClickTime(page, forthAndBack)) / (await medianClickTime(barePage, forthAndBack)))
  await Promise.all([page.close(), barePage.close()])
  return [
    { label: 'a page of 300 elements turns', value: plain, unit: 'ms', max: 50 },
    { label: 'the same in hand mode, to 300 bare text boxes', value: median(ratios), unit: '×', max: 2 },
  ]
}
