import { element, lessonPage } from '../../tests/reader/lessons'
import { openBarePage } from '../barePage'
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

/** The pages are turned without and with the ink layer. */
export default async function pageTurn(fixture: Fixture): Promise<Figure[]> {
  const itemvs = pages.map((texts) => ({
    ...lessonPage({}),
    itemvs: texts.map((text, i) => element({ ...text, Seq: i + 1, Width0: 6.5, Height0: 2, Fsize0: 1.5 })),
  }))
  const page = await openLesson(fixture, { itemvs })
  const barePage = await openBarePage(fixture, pages)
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
