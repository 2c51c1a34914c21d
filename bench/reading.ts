import type { Page } from '@playwright/test'
import { type Lesson, lessonTypes } from '../records/lesson'
import { playRoute } from '../client/play/playRoute'
import { callApi } from '../server/testing/callApi'
import { createLesson } from '../tests/reader/lessons'
import type { Fixture } from './main'
import { median } from './median'

/** Returns a page, by default a new one, on which the administrator is signed in. */
export async function signedInPage({ administrator, browser }: Fixture, page?: Page) {
  page ??= await browser.newPage()
  const { ID, Token, Role, Realname } = administrator
  await page.addInitScript((session) => Object.assign(localStorage, session), { ID, Token, Role, Realname })
  return page
}

/** Creates a lesson and opens it in its player as the administrator. */
export async function openLesson(fixture: Fixture, lesson: Partial<Lesson>, page?: Page): Promise<Page> {
  const { address, administrator } = fixture
  const lid = await createLesson((_, endpoint, request) => callApi(address, administrator, endpoint, request), lesson)
  page = await signedInPage(fixture, page)
  await page.goto(`${address}/#${playRoute({ ID: lid, Type: lesson.Type ?? lessonTypes.combined }, {})}`)
  await page.locator('.reading-page, .step-frame').waitFor()
  return page
}

/** Switches the reader to hand mode and waits for its pen pad. */
export async function takeUpPen(page: Page) {
  await page.getByRole('button', { name: '手写' }).click()
  await page.locator('.pen-pad').waitFor()
}

/** Clicks the buttons with these labels in turn, and returns the median milliseconds from a click until the next paint. */
export async function medianClickTime(page: Page, labels: readonly string[]): Promise<number> {
  const times = await page.evaluate(async (labels) => {
    const durations: number[] = []
    // The first round clicks nothing: it only waits for a frame.
    for (const label of ['', ...labels]) {
      const start = performance.now()
      if (label) document.querySelector<HTMLElement>(`[aria-label=${label}]`)!.click()
      await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)))
      durations.push(performance.now() - start)
    }
    return durations.slice(1)
  }, labels)
  return median(times)
}
