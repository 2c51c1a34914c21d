/*
 * Measures how the client opens lesson files of 100 MB whose media are split up in different ways.
 * For each shape a small and a large file are written. Every run first times the bare unzipping,
 * then opens the small file and adds the large one while long tasks are observed. The first run
 * also saves both lessons, so its longest pause covers that too.
 */
import { randomBytes } from 'node:crypto'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { gzipSync } from 'node:zlib'
import type { Page } from '@playwright/test'
import { lessonTypes } from '../../records/lesson'
import { element, lessonPage } from '../../tests/reader/lessons'
import type { Figure, Fixture } from '../main'
import { median } from '../median'
import { observeLongTasks } from '../pause'

const rounds = 5

/** A file of 100 MB can be one film, a book of photos, or thousands of spoken words. */
const shapes = [
  { name: '1 video', pages: 1, elements: 1, field: 'Picfilecontent', type: 'video/mp4' },
  { name: '100 photos', pages: 100, elements: 1, field: 'Picfilecontent', type: 'image/jpeg' },
  { name: '100 photos with escaped slashes', pages: 100, elements: 1, field: 'Picfilecontent', type: 'image/jpeg', slash: '\\/' },
  { name: '3,000 sounds', pages: 100, elements: 30, field: 'Aufilecontent', type: 'audio/mpeg' },
  {
    name: '3,000 sounds with escaped slashes and indentation',
    pages: 100,
    elements: 30,
    field: 'Aufilecontent',
    type: 'audio/mpeg',
    slash: '\\/',
    indent: 2,
  },
  { name: '10,000 sounds', pages: 100, elements: 100, field: 'Aufilecontent', type: 'audio/mpeg' },
]
type Shape = (typeof shapes)[number]

/**
 * Shares the bytes out evenly among the media: 100 MB in 3,000 sounds makes 33,333 bytes each.
 * Base64 adds a third, which gzip largely takes back, so the file ends up near the wanted size.
 */
function writeLesson(path: string, Title: string, bytes: number, { pages, elements, field, type, slash = '/', indent }: Shape) {
  const medium = () => `data:${type};base64,${randomBytes(Math.round(bytes / pages / elements)).toString('base64')}`
  const itemvs = Array.from({ length: pages }, () =>
    lessonPage({ elements: Array.from({ length: elements }, () => element({ Title: '小草', [field]: medium() })) }),
  )
  // JSON reads `\/` as a plain slash, so the escaped shapes hold the same kind of lesson in a
  // different spelling. This also changes the slashes within the base64 text.
  const json = JSON.stringify([{ Title, Type: lessonTypes.combined, itemvs }], null, indent).replaceAll('/', slash)
  writeFileSync(path, gzipSync(json, { level: 1 }))
}

/** Opens a file and returns the seconds until its lesson is listed. */
async function open(page: Page, command: string, path: string, title: string) {
  // The wait begins before the click, since a chooser that opened earlier would be missed.
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: command, exact: true }).click()
  const picker = await chooser
  // The clock starts only when the file is handed over, so opening the chooser does not count.
  const started = Date.now()
  await picker.setFiles(path)
  // Locators poll at intervals of up to half a second.
  await page.waitForFunction(
    (text) => [...document.querySelectorAll('td')].some((cell) => cell.textContent.trim() === text),
    title,
  )
  return (Date.now() - started) / 1000
}

/**
 * Selects all the listed lessons and returns once the browser reports the download.
 */
async function saveAll(page: Page) {
  await page.getByLabel('全选').click()
  await page.getByRole('button', { name: '保存', exact: true }).click()
  const saved = page.waitForEvent('download')
  await page.getByRole('button', { name: '确定', exact: true }).click()
  await saved
}

/** Returns the seconds that the browser needs just to unzip a file. */
async function unzipSeconds(page: Page, path: string) {
  await page.setContent('<input type="file" />')
  await page.locator('input').setInputFiles(path)
  return page.locator('input').evaluate(async ({ files }: HTMLInputElement) => {
    const started = performance.now()
    // The unzipped chunks are thrown away as they come, so the time has no parsing in it and
    // little memory is needed.
    await files![0]!.stream().pipeThrough(new DecompressionStream('gzip')).pipeTo(new WritableStream())
    return (performance.now() - started) / 1000
  })
}

/** A lesson file of 100 MB is opened beside a small one and saved: the longest time that the page does not react. */
async function measure({ address, browser }: Fixture, folder: string, shape: Shape): Promise<Figure[]> {
  const files = { small: join(folder, 'small.vorn'), large: join(folder, 'large.vorn') }
  // The small file has one video of 1 MB whatever the shape, so only the large file differs
  // between shapes.
  writeLesson(files.small, '小', 1_000_000, shapes[0]!)
  writeLesson(files.large, '大', 100_000_000, shape)
  const runs: { seconds: number; bareSeconds: number; pause: number }[] = []
  while (runs.length < rounds) {
    const page = await browser.newPage()
    // Unzipping is timed anew in every run, just before the client opens the same file, so that
    // each ratio compares neighbouring moments.
    const bareSeconds = await unzipSeconds(page, files.large)
    await page.goto(`${address}/#/offlinefile`)
    await open(page, '打开', files.small, '小')
    // The observer starts after the small file is listed, so loading the client and opening that
    // file add no pauses.
    const longestPause = await observeLongTasks(page)
    const seconds = await open(page, '添加', files.large, '大')
    // Saving comes after the seconds have been taken and before the pauses are read, so it affects
    // only the pause.
    if (!runs.length) await saveAll(page)
    runs.push({ seconds, bareSeconds, pause: await longestPause() })
    await page.close()
  }
  // Times are medians, but the pause is the worst of all runs, so one long block is enough to
  // break its limit.
  return [
    {
      label: `a lesson file of 100 MB in ${shape.name} opens`,
      value: median(runs.map((run) => run.seconds)),
      unit: 's',
      max: 10,
    },
    { label: 'against unzipping it alone', value: median(runs.map((run) => run.seconds / run.bareSeconds)), unit: '×', max: 1.5 },
    { label: 'longest pause while it opens and is saved', value: Math.max(...runs.map((run) => run.pause)), unit: 'ms', max: 50 },
  ]
}

export default async function lessonFile(fixture: Fixture) {
  const folder = mkdtempSync(join(tmpdir(), 'lessons-'))
  const figures: Figure[] = []
  // One shape follows the other and overwrites both files, so the folder never holds more than one
  // large file.
  for (const shape of shapes) figures.push(...(await measure(fixture, folder, shape)))
  rmSync(folder, { recursive: true })
  return figures
}
