import type { Page } from '@playwright/test'
import type { Lesson } from '../../records/lesson'

/** What was heard: when it began, in seconds since the last `hear`, and what it was. */
type Heard = [seconds: number, sound: string][]

declare global {
  interface Window {
    heard: Heard
    since: number
  }
}

/** Every sound of a lesson with the title of what it belongs to. */
function namesOf(lesson: Lesson): Record<string, string> {
  const parts = (lesson.itemvs ?? []).flatMap((page) => [
    page,
    ...(page.itemvs ?? []),
    ...(page.itemvstatics ?? []),
    ...(page.itemvstars ?? []),
    ...(page.itemvmedals ?? []),
  ])
  return {
    [lesson.Aufilenamec]: '对',
    [lesson.Aufilenamef]: '错',
    [lesson.Aufilenamep]: '翻页',
    ...Object.fromEntries(
      parts.flatMap(({ Title, Aufilename, Aufilename0 }) => [
        [Aufilename, Title],
        [Aufilename0, `${Title}！`],
      ]),
    ),
  }
}

/**
 * Puts the page's clock into the hands of the test, and players that follow it in place of the browser's own: every sound
 * lasts a second, and is written down when it begins.
 */
export async function takeClock(page: Page, lesson: Lesson) {
  await page.clock.install()
  await page.addInitScript((names) => {
    const ends = new WeakMap<HTMLMediaElement, { timer: number; began: number }>()
    window.heard = []
    window.since = Date.now()
    const nameOf = ({ src }: HTMLMediaElement) => names[new URL(src).pathname] ?? '录像'
    const media = HTMLMediaElement.prototype
    media.play = function () {
      media.pause.call(this)
      window.heard.push([(Date.now() - window.since) / 1000, nameOf(this)])
      const end = () => {
        ends.delete(this)
        this.dispatchEvent(new Event('ended'))
      }
      ends.set(this, { timer: window.setTimeout(end, 1000), began: Date.now() })
      this.dispatchEvent(new Event('play'))
      return Promise.resolve()
    }
    media.pause = function () {
      clearTimeout(ends.get(this)?.timer)
      if (ends.delete(this)) this.dispatchEvent(new Event('pause'))
    }
    const own = (name: string, get: (this: HTMLMediaElement) => unknown) =>
      Object.defineProperty(media, name, { configurable: true, get, set() {} })
    own('duration', () => 1)
    own('paused', function () {
      return !ends.has(this)
    })
    own('currentTime', function () {
      return ends.has(this) ? (Date.now() - ends.get(this)!.began) / 1000 : 0
    })
  }, namesOf(lesson))

  return {
    /** Stops the clock once the lesson has begun to speak; from here on only `run` moves it. */
    async stop() {
      await page.waitForFunction(() => window.heard.length > 0)
      await page.clock.pauseAt((await page.evaluate(() => Date.now())) + 1000)
      // What faded in or out is done with it.
      await page.clock.runFor(1000)
      await page.evaluate(() => {
        window.heard = []
        window.since = Date.now()
      })
    },
    run: (seconds: number) => page.clock.runFor(seconds * 1000),
    heard: () => page.evaluate(() => window.heard),
  }
}
