import type { Page } from '@playwright/test'

/** Observes the page's long tasks. Returns a function that gives the longest so far, in milliseconds. */
export async function observeLongTasks(page: Page): Promise<() => Promise<number>> {
  const longest = await page.evaluateHandle(() => {
    const longest = { time: 0 }
    new PerformanceObserver((entries) => {
      for (const task of entries.getEntries()) longest.time = Math.max(longest.time, task.duration)
    }).observe({ type: 'longtask' })
    return longest
  })
  return async () => (await longest.jsonValue()).time
}
