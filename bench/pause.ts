import type { Page } from '@playwright/test'

/** Watches for times in which a page does not react. Answers what tells the longest so far, in milliseconds. */
export async function watchPauses(page: Page): Promise<() => Promise<number>> {
  const longest = await page.evaluateHandle(() => {
    const longest = { time: 0 }
    new PerformanceObserver((seen) => {
      for (const task of seen.getEntries()) longest.time = Math.max(longest.time, task.duration)
    }).observe({ type: 'longtask' })
    return longest
  })
  return async () => (await longest.jsonValue()).time
}
