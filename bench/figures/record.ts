/*
 * Compares how long the app takes to open a record of 60 handwritten pages with how long plain
 * browser calls take to load that record and paint its first page. The lesson, the pupil and the
 * result are first stored through the API. Each round then times both in the same browser page,
 * one right after the other, and the figure is the median of their ratios, so that the speed of
 * the machine largely cancels out.
 */
import type { Page } from '@playwright/test'
import sharp from 'sharp'
import { callApi } from '../../server/testing/callApi'
import { accountHelpers } from '../../server/testing/testServer'
import { createLesson, element, lessonPage } from '../../tests/reader/lessons'
import type { Figure, Fixture } from '../main'
import { median } from '../median'
import { signedInPage } from '../reading'

const pages = 60
const rows = 8
const rounds = 3

/** Returns a page full of handwriting, as the data URL of a PNG. */
async function writtenPage() {
  const lines = Array.from({ length: rows }, (_, row) => {
    // x runs from 60 to 60 + 4 · 299 = 1256, and the last of the 8 lines swings by 20 around y =
    // 1500, so every stroke lies within the 1280 × 1805 picture.
    const points = Array.from({ length: 300 }, (_, i) => `${60 + 4 * i},${100 + 200 * row + 20 * Math.sin(i)}`)
    return `<polyline points="${points.join(' ')}"/>`
  })
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="1280" height="1805" fill="none" stroke="red" stroke-width="4">${lines.join('')}</svg>`
  return `data:image/png;base64,${(await sharp(Buffer.from(svg)).png().toBuffer()).toString('base64')}`
}

/** Returns the milliseconds from leaving for the record until the frame that shows its first page. */
const timeOpening = (page: Page, route: string) =>
  page.evaluate(async (route) => {
    const start = performance.now()
    location.hash = route
    // A missing bitmap gives undefined and one without layout gives 0; both keep the loop waiting
    // for another frame.
    while (!document.querySelector<HTMLElement>('.reading-page .bitmap')?.offsetWidth) await new Promise(requestAnimationFrame)
    // Animation frame callbacks run before their frame is painted. The timeout queues a task
    // behind it, so that the painting is counted too.
    await new Promise((resolve) => setTimeout(resolve))
    return performance.now() - start
  }, route)

/** Returns the milliseconds that the browser needs just to load the record and to paint its first page. */
const timeBare = (page: Page, record: { id: number; userid: number; lessonid: number }) =>
  page.evaluate(async (body) => {
    const start = performance.now()
    const headers = { 'Content-Type': 'application/json', Token: localStorage.Token, ID: localStorage.ID }
    const reply = await fetch('/lesson/getresults', { method: 'POST', headers, body: JSON.stringify(body) })
    const [{ Result }] = await reply.json()
    // `Result` is JSON inside the JSON reply, hence the second parse. Only the first picture is
    // decoded, although the reply carries all of them.
    const drawing = await createImageBitmap(await (await fetch(JSON.parse(Result).handpic[0])).blob())
    const canvas = Object.assign(document.createElement('canvas'), { width: drawing.width, height: drawing.height })
    document.body.append(canvas)
    canvas.getContext('2d')!.drawImage(drawing, 0, 0)
    await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)))
    canvas.remove()
    return performance.now() - start
  }, record)

/** A teacher opens the record of a child who has written on every page of a lesson. */
export default async function record(fixture: Fixture): Promise<Figure[]> {
  const { address, administrator } = fixture
  const itemvs = Array.from({ length: pages }, (_, i) =>
    lessonPage({ Bgheight: 141, elements: [element({ Title: `第${i + 1}页` })] }),
  )
  const lid = await createLesson((_, endpoint, request) => callApi(address, administrator, endpoint, request), { itemvs })
  const child = await (await accountHelpers(address)).account(administrator, 'xiaoming', '小明')
  await callApi(address, administrator, 'selectlesson/insertselectlesson', { body: { ids: lid, userid: child.ID } })
  // The array repeats one string, but `JSON.stringify` writes it out 60 times, so the stored
  // record has its full size.
  const handpic = Array(pages).fill(await writtenPage())
  const { id } = await callApi(address, child, 'lesson/insertresult', {
    body: { lessonid: lid, title: '12月1日 08:00', result: JSON.stringify({ handpic }) },
  })

  const page = await signedInPage(fixture)
  const home = `${address}/#/homeadmin`
  const ratios: number[] = []
  // The first round only loads the player's code.
  for (let round = 0; round <= rounds; round++) {
    await page.goto(home)
    // From the second round on, `goto` changes only the hash and doesn't reload the document.
    // Without this wait, `timeOpening` could find the bitmap of the round before and stop at once.
    await page.locator('.reading-page').waitFor({ state: 'detached' })
    const opening = await timeOpening(page, `/showlessonread?from=kidmgmt&userid=${child.ID}&realname=小明&lid=${lid}`)
    const ratio = opening / (await timeBare(page, { id, userid: child.ID, lessonid: lid }))
    if (round) ratios.push(ratio)
  }
  await page.close()
  return [{ label: `a record with ${pages} written pages opens, to loading it alone`, value: median(ratios), unit: '×', max: 3 }]
}
