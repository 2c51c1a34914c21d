import { effectScope } from 'vue'
import { vi } from 'vitest'
import type { Item } from '../../../records/item'
import type { Item0 } from '../../../records/item0'
import { lesson as newLesson, type Lesson } from '../../../records/lesson'
import { playStates } from '../../../records/playback'
import { common } from '../../core/common'
import { setstay, stopPanes, rootWindow } from '../../core/rootWindow'
import { beginFilms, videosShown } from '../videosShown'
import { useReader } from '../engine/reader'
import { beginReading, keepWriting, reading, writingOn } from '../engine/reading'
import { isFound, pageFacts } from '../engine/state'

/*
 * A child who taps wherever he likes. Sounds, films, keyboards, the whiteboard and the clock are simulated: each waits until the
 * walk lets it end. After every step something goes on by itself, or something is asked, or the way on is shown.
 */

/** What is heard, shown or open, and how it ends. */
const world = vi.hoisted(() => {
  interface Pending {
    kind: 'sound' | 'keyboard' | 'whiteboard'
    end(answer?: string): void
  }
  const pending: Pending[] = []
  const timers: { at: number; end(): void }[] = []
  let now = 0
  function until<T>(list: { end(value?: T): void }[], entry: object, signal: AbortSignal): Promise<T | undefined> {
    return new Promise((resolve, reject) => {
      const self = { ...entry, end: (value?: T) => (remove(), resolve(value)) }
      const remove = () => void list.splice(list.indexOf(self), 1)
      list.push(self)
      signal.addEventListener('abort', () => list.includes(self) && (remove(), reject(signal.reason)))
      if (signal.aborted) signal.dispatchEvent(new Event('abort'))
    })
  }
  return {
    pending,
    timers,
    wait: (seconds: number, signal: AbortSignal) => until<void>(timers, { at: now + seconds }, signal),
    until: (kind: Pending['kind'], signal: AbortSignal) => until<string>(pending, { kind }, signal),
    /** Lets the earliest waits end. */
    pass() {
      now = Math.min(...timers.map(({ at }) => at))
      for (const timer of timers.filter(({ at }) => at <= now)) timer.end()
    },
    clear() {
      pending.length = timers.length = now = 0
    },
  }
})
vi.mock('../../play/narration', () => ({
  async speak({ file }: { file: string }, { signal, progress }: { signal: AbortSignal; progress(fraction: number): void }) {
    signal.throwIfAborted()
    if (!file) return progress(0)
    progress(0.5)
    await world.until('sound', signal).finally(() => progress(0))
  },
  effectsOver: async () => undefined,
  speechOver: async () => undefined,
  stopEffects: () => undefined,
  playEffect: () => undefined,
  playAnswer: () => undefined,
}))
vi.mock('../../play/task', async (load) => ({ ...(await load<object>()), wait: world.wait }))
vi.mock('../../core/common', async () => {
  const { reactive } = await import('vue')
  return { common: reactive({ activewindow: 'mainwindow', split: 0, splitlink: 0, breaker: 1 }) }
})
vi.mock('../../kit/messages', () => ({ ask: async () => 'no', notifyInfo: () => undefined, notifyError: () => undefined }))
vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] })
export const settled = () => new Promise<void>((resolve) => setImmediate(resolve))

type MediaEvents = ReturnType<typeof useReader>['videoEvents']

/** A film as the browser has it: it begins by itself, and its events come a moment later. */
class Film extends EventTarget {
  readonly duration = 4
  readonly isConnected = true
  currentTime = 0
  paused = true
  seen = 0
  constructor(private readonly events: MediaEvents) {
    super()
    void this.play()
  }
  get ended() {
    return this.currentTime >= this.duration
  }
  private say(type: 'Play' | 'Pause' | 'Timeupdate' | 'Ended') {
    queueMicrotask(() => {
      this.dispatchEvent(new Event(type.toLowerCase()))
      if (type !== 'Ended') this.events[`on${type}Capture`]({ target: this } as never)
    })
  }
  async play() {
    if (!this.paused) return
    if (this.ended) this.currentTime = 0
    this.paused = false
    this.say('Play')
  }
  pause() {
    if (this.paused) return
    this.paused = true
    this.say('Pause')
  }
  /** Shows the next second. */
  show() {
    this.currentTime++
    this.seen++
    this.say('Timeupdate')
    if (this.ended) this.pause()
    if (this.ended) this.say('Ended')
  }
}

/** Opens a lesson as the player does, and returns what a child can do in it. */
let scope = effectScope()
export function openLesson(itemvs: Item[], fields: Partial<Lesson> = {}, settings: Partial<typeof common> = {}) {
  scope.stop()
  scope = effectScope()
  world.clear()
  Object.assign(common, {
    stay: playStates.paused,
    repeatP: 0,
    repeatL: 0,
    repeatI: 0,
    repeatIf: 0,
    breaker0: 1,
    filmlist: '',
    ...settings,
  })
  let isLeft = false
  let film: Film | undefined
  let filmOf = 0
  const pageElement = { querySelectorAll: () => (film ? [film] : []) } as never
  const reader = scope.run(() =>
    useReader('mainwindow', {
      askForAnswer: (_, signal) => world.until('keyboard', signal).catch(() => undefined),
      confirmRestart: async () => false,
      lessonDone: () => undefined,
      turnFilm: () => undefined,
      videosShown: (signal, hasRead) => videosShown(pageElement, signal, hasRead),
      scrollToElement: () => undefined,
      pageEntered() {
        const { ID } = reader.state.runItem!
        if (filmOf !== ID) film = reader.state.videoID ? new Film(reader.videoEvents) : undefined
        filmOf = ID
        beginFilms(pageElement)
      },
      openLink: () => undefined,
      openBoard: () => undefined,
      back: () => (isLeft = true),
    }),
  )!
  rootWindow.panes.mainwindow = { myself: 'showlessonread', start: () => void reader.start(), stop: reader.stop }
  beginReading({ ...newLesson, ...fields, itemvs } as Lesson)
  reader.showPage(1)
  reader.openLesson(1)
  reader.mediaLoaded()

  const { state } = reader
  const facts = pageFacts(state)
  const areas = () => (facts.isPlaced ? (state.runItem!.itemvhands ?? []).filter((area) => !writingOn(area)) : [])
  const isGone = ({ ID }: Item0) => reading.gone.has(ID)
  const tap = (target: Item0) => {
    if (isGone(target)) return
    if (!facts.isPlaced) return reader.tapAnswer(target)
    // While it is enlarged, a tap lands on the effect face.
    return state.effectID === target.ID ? reader.clickItem1() : reader.clickElement(target)
  }
  const write = (area: Item0) =>
    reader.write(async () => {
      const { signal } = new AbortController()
      if ((await world.until('whiteboard', signal)) === 'written') keepWriting(area.ID, 'ink')
    })
  const rightAnswer = () => (world.pending.some(({ kind }) => kind === 'whiteboard') ? 'written' : state.runItem0?.Content)

  return {
    reader,
    /** Returns how many seconds of the page's film were seen. */
    filmSeen: () => film?.seen ?? 0,
    isLeft: () => isLeft,
    /** Everything that a child can do now. */
    moves: (): [string, () => unknown][] => [
      ['ends', () => world.pending.at(-1)?.end(rightAnswer())],
      ['ends', () => world.pending.at(-1)?.end(rightAnswer())],
      ['is wrong', () => world.pending.at(-1)?.end('99')],
      ['is closed', () => world.pending.at(-1)?.end()],
      ['film', () => film?.paused === false && film.show()],
      ['stops film', () => film?.pause()],
      ['waits', () => world.timers.length && world.pass()],
      ['way on', () => reader.leads.value && reader.goOn()],
      ['下一页', () => reader.forword1(true)],
      ['swipe', () => reader.forword1()],
      ['上一页', reader.back1],
      ['title', reader.readQuestion],
      ['播放', setstay],
      ['下一个', reader.forword0],
      ['上一个', reader.back0],
      ['again', reader.controls.readAgain],
      ['page 1', () => reader.handleCurrentChange(1)],
      ['pause', stopPanes],
      ...state.elements.map((each): [string, () => unknown] => [`taps ${each.Title}`, () => tap(each)]),
      ...(state.runItem!.itemvstatics ?? []).map((each): [string, () => unknown] => [
        `taps ${each.Title}`,
        () => isGone(each) || reader.clickLink(each),
      ]),
      ...areas().map((area): [string, () => unknown] => ['writes', () => write(area)]),
    ],
    /** Something goes on by itself, or is asked, or the way on is shown. */
    isAlive: () =>
      isLeft ||
      world.pending.length > 0 ||
      film?.paused === false ||
      isTimed() ||
      !!reader.leads.value ||
      (facts.asks() && (areas().length > 0 || !!toFind())),
    /** Lets go on what goes on by itself, until it waits for the child. */
    async watch() {
      for (let steps = 0; steps < 100; steps++) {
        if (world.pending.length && world.pending.at(-1)!.kind !== 'sound') return
        if (world.pending.length) world.pending.at(-1)!.end()
        else if (film?.paused === false) film.show()
        else if (isTimed()) world.pass()
        else return
        await settled()
      }
    },
    /** Does only what the page asks for or shows. */
    async obey() {
      if (world.pending.length) return world.pending.at(-1)!.end(rightAnswer())
      if (reader.leads.value) return reader.goOn()
      if (film?.paused === false) return film.show()
      if (isTimed()) return world.pass()
      const answer = toFind()
      return answer ? tap(answer) : write(areas()[0]!)
    },
  }

  /** A wait of the page itself, and not only the clock of a star. */
  function isTimed() {
    return world.timers.length > 0 && !reader.leads.value && !(state.play.step.does === 'asks' && !state.play.aside)
  }
  /** An answer that a tap can find now. */
  function toFind() {
    const due = state.items0.find((answer) => !isGone(answer) && !isFound(state.runItem!, answer))
    return state.elements.find(({ ID }) => ID === due?.ID)
  }
}
