/*
 * Compares turning pages in the reader with turning them on a bare Vue page that shows the same
 * film and texts. Both pages get the same clicks, and the median of seven ratios counts.
 */
import { readFileSync } from 'node:fs'
import { displays, uses } from '../../records/item0'
import { element, lessonPage } from '../../tests/reader/lessons'
import { openBarePage } from '../barePage'
import type { Figure, Fixture } from '../main'
import { median } from '../median'
import { medianClickTime, openLesson } from '../reading'

const turns = 10
const cues = 10
/**
 * Ten clicks forward and ten back end on the first page again, so each round starts where the last
 * one did. This needs turns + 1 pages.
 */
const forthAndBack = ['下一页', '上一页'].flatMap((label) => Array<string>(turns).fill(label))
const rounds = 7

const film = `data:video/webm;base64,${readFileSync('tests/core/red.webm', 'base64')}`
const pages = Array.from({ length: turns + 1 }, (_, page) =>
  Array.from({ length: cues }, (_, i) => ({ Title: `小鱼${cues * page + i}`, Left0: 60, Top0: 4 * i })),
)

/** Pages turn that each have a film, during which ten texts appear. */
export default async function filmTurn(fixture: Fixture): Promise<Figure[]> {
  const itemvs = pages.map((texts) => {
    const spoken = texts.map((text) => element({ ...text, Static: uses.static }))
    // The cues follow each other without a gap: text 3 has T1 = 0.3 and T2 = 0.4.
    const Audioids = JSON.stringify(spoken.map(({ ID }, i) => ({ ID, T1: i / 10, T2: (i + 1) / 10 })))
    const shown = element({ Static: uses.static, Txtpic: displays.picture, Picfilecontent: film, Audioids })
    return lessonPage({ elements: [shown, ...spoken] })
  })
  const page = await openLesson(fixture, { itemvs })
  await page.locator('video').waitFor()
  const barePage = await openBarePage(fixture, pages, film)
  // Both are timed in turns, so that a busy moment of the machine slows them alike.
  const ratios: number[] = []
  // The left operand is awaited before the right one starts, so the two pages never turn at the
  // same time.
  while (ratios.length < rounds)
    ratios.push((await medianClickTime(page, forthAndBack)) / (await medianClickTime(barePage, forthAndBack)))
  await Promise.all([page.close(), barePage.close()])
  return [{ label: 'a page with a film and ten cues turns, to a bare film and texts', value: median(ratios), unit: '×', max: 2 }]
}
