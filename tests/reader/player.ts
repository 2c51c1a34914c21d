import type { Page } from '@playwright/test'
import type { Lesson } from '../../records/lesson'

/** The sounds played: each one's start, in seconds since the clock was stopped, and its name. */
type Heard = [seconds: number, sound: string][]

declare global {
  interface Window {
    heard: Heard
    since: number
    lastPlayed: { volume: number; playbackRate: number }
  }
}

/** Maps each sound file of a lesson to the title of the record that it belongs to. */
function namesOf(lesson: Lesson): Record<string, string> {
  const records = (lesson.itemvs ?? []).flatMap((page) => [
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
      records.flatMap(({ Title, Aufilename, Aufilename0 }) => [
        [Aufilename, Title],
        [Aufilename0, `${Title}！`],
      ]),
    ),
  }
}

/** Installs a fake clock, and fake media playback that follows it. Every sound lasts a second and is logged when it starts. */
export async function installFakePlayback(page: Page, lesson: Lesson) {
  await page.clock.install()
  await page.addInitScript((names) => {
    const playing = new WeakMap<HTMLMediaElement, { timer: number; began: number }>()
    window.heard = []
    window.since = Date.now()
    const nameOf = ({ src }: HTMLMediaElement) => names[new URL(src).pathname] ?? '录像'
    const media = HTMLMediaElement.prototype
    media.play = function () {
      media.pause.call(this)
      window.heard.push([(Date.now() - window.since) / 1000, nameOf(this)])
      window.lastPlayed = { volume: this.volume, playbackRate: this.playbackRate }
      const end = () => {
        playing.delete(this)
        this.dispatchEvent(new Event('ended'))
      }
      playing.set(this, { timer: window.setTimeout(end, 1000), began: Date.now() })
      this.dispatchEvent(new Event('play'))
      return Promise.resolve()
    }
    media.pause = function () {
      clearTimeout(playing.get(this)?.timer)
      if (playing.delete(this)) this.dispatchEvent(new Event('pause'))
    }
    const defineGetter = (name: string, get: (this: HTMLMediaElement) => unknown) =>
      Object.defineProperty(media, name, { configurable: true, get, set() {} })
    defineGetter('duration', () => 1)
    defineGetter('paused', function () {
      return !playing.has(this)
    })
    defineGetter('currentTime', function () {
      return playing.has(this) ? (Date.now() - playing.get(this)!.began) / 1000 : 0
    })
  }, namesOf(lesson))

  return {
    /** Stops the clock once the lesson has begun to speak; from here on only `run` moves it. */
    async stop() {
      await page.waitForFunction(() => window.heard.length > 0)
      // While a request is under way, the clock would stop under the sign that asks to wait.
      await page.waitForLoadState('networkidle')
      await page.clock.pauseAt((await page.evaluate(() => Date.now())) + 1000)
      // Lets running fades finish.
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
