import type { Page } from '@playwright/test'
import type { Lesson } from '../records/lesson'
import { callApi } from '../server/testing/callApi'
import { make } from '../tests/reader/lessons'
import type { Scene } from './main'

/** Makes a lesson and has the administrator open it. */
export async function openLesson(
  { address, administrator, browser }: Scene,
  lesson: Partial<Lesson>,
  page?: Page,
): Promise<Page> {
  const lid = await make((_, endpoint, request) => callApi(address, administrator, endpoint, request), lesson)
  page ??= await browser.newPage()
  const { ID, Token, Role, Realname } = administrator
  await page.addInitScript((kept) => Object.assign(localStorage, kept), { ID, Token, Role, Realname })
  await page.goto(`${address}/#/showlessonread?lid=${lid}`)
  await page.locator('.reading-page').waitFor()
  return page
}
