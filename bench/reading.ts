import type { Page } from '@playwright/test'
import type { Lesson } from '../records/lesson'
import { callApi } from '../server/testing/callApi'
import { createLesson } from '../tests/reader/lessons'
import type { Fixture } from './main'

/** Creates a lesson and opens it in the reader as the administrator. */
export async function openLesson(
  { address, administrator, browser }: Fixture,
  lesson: Partial<Lesson>,
  page?: Page,
): Promise<Page> {
  const lid = await createLesson((_, endpoint, request) => callApi(address, administrator, endpoint, request), lesson)
  page ??= await browser.newPage()
  const { ID, Token, Role, Realname } = administrator
  await page.addInitScript((session) => Object.assign(localStorage, session), { ID, Token, Role, Realname })
  await page.goto(`${address}/#/showlessonread?lid=${lid}`)
  await page.locator('.reading-page').waitFor()
  return page
}

/** Switches the reader to hand mode and waits for its pen pad. */
export async function takeUpPen(page: Page) {
  await page.getByRole('button', { name: '手写' }).click()
  await page.locator('.pen-pad').waitFor()
}
