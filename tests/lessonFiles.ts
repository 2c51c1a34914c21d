import { readFileSync } from 'node:fs'
import { gunzipSync } from 'node:zlib'
import type { Page } from '@playwright/test'
import type { FileLesson } from '../records/lessonFile'
import { click } from './actions'
import { expect } from './start'

/** Saves all open lessons into one file, and returns its name and content. `answer` is the button of a further question. */
export async function saveOpenLessons(page: Page, answer?: string): Promise<{ name: string; lessons: FileLesson[] }> {
  await page.getByLabel('全选').click()
  await click(page, '保存')
  const saved = page.waitForEvent('download')
  await click(page, '确定')
  if (answer) await click(page, answer)
  const file = await saved
  const text = gunzipSync(readFileSync(await file.path())).toString()
  const lessons = JSON.parse(text)
  expect(text === JSON.stringify(lessons, null, 2), 'the file is indented by two spaces').toBe(true)
  return { name: file.suggestedFilename(), lessons }
}

/** Saves a result in the reader and then the lesson file, and returns the results that the file's first lesson holds. */
export async function saveResultToFile(page: Page) {
  await click(page, '保存成绩')
  await click(page, '确定')
  await expect(page.getByText('保存成功！')).toBeVisible()
  await page.getByLabel('返回').click()
  const { lessons } = await saveOpenLessons(page, '下载学习记录')
  return lessons[0]!.results!
}
