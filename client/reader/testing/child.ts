import { effectScope } from 'vue'
import { vi } from 'vitest'
import { type Item, pageTypes } from '../../../records/item'
import { answerKinds, type Item0 } from '../../../records/item0'
import { lesson as newLesson, type Lesson } from '../../../records/lesson'
import { playStates } from '../../../records/playback'
import { givenAnswers } from '../../../records/result'
import { common } from '../../core/common'
import { setstay, stopPanes, rootWindow } from '../../core/rootWindow'
import { getCorrectItem, isPicking, taskOn } from '../../play/pageKinds'
import { beginFilms, videosShown } from '../videosShown'
import { isDone, isFound } from '../engine/answers'
import { openAreas, pageFacts } from '../engine/pageFacts'
import { running } from '../engine/play'
import { useReader } from '../engine/reader'
import { beginReading, keepWriting, reading } from '../engine/reading'
import { createResultStore } from '../engine/results'
import { stillToFind } from '../engine/state'

/*
 * A child who taps wherever he likes, and looks and listens. Sounds, films, keyboards, the whiteboard and the clock are simulated:
 * each waits until the walk lets it end. After every step something goes on by itself, or something is asked, or the way on is
 * shown. What is wrong with what he hears and sees is noted in `faults`.
 */

/** What is heard, shown or open, and how it ends. */
const world = vi.hoisted(() => {
  interface Pending {
    kind: 'sound' | 'keyboard' | 'whiteboard'
    file?: string
    end(answer?: string): void
  }
  const pending: Pending[] = []
  const timers: { at: number; end(): void }[] = []
  const faults: string[] = []
  let now = 0
  function until<T>(list: { end(value?: T): void }[], entry: object, signal: AbortSignal): Promise<T | undefined> {
    return new Promise((resolve, reject) => {
      const self = { ...entry, end: (value?: T) => (remove(), resolve(value)) }
      const remove = () => {
        signal.removeEventListener('abort', abort)
        list.splice(list.indexOf(self), 1)
      }
      const abort = () => (remove(), reject(signal.reason))
      list.push(self)
      signal.addEventListener('abort', abort)
      if (signal.aborted) abort()
    })
  }

  /** The lesson's signals may sound with a voice. */
  const isVoice = (file?: string) => !!file && !file.startsWith('signal')
  const voices = () => pending.filter(({ file }) => isVoice(file))

  /** A player of sounds as the browser has it. Its events come a moment later. */
  class Sound extends EventTarget {
    src = ''
    volume = 1
    playbackRate = 1
    currentTime = 0
    duration = 1
    error = null
    paused = true
    ended = false
    private heard?: Pending
    load() {}
    removeAttribute() {
      this.src = ''
    }
    private stop(ended: boolean) {
      if (this.paused) return
      this.paused = true
      this.ended = ended
      pending.splice(pending.indexOf(this.heard!), 1)
      queueMicrotask(() => this.dispatchEvent(new Event(ended ? 'ended' : 'pause')))
    }
    async play() {
      if (!this.paused) return
      this.paused = this.ended = false
      this.heard = { kind: 'sound', file: this.volume ? this.src : 'signal: silence', end: () => this.stop(true) }
      if (isVoice(this.heard.file) && voices().length) faults.push(`${this.src} is heard over ${voices()[0]!.file}`)
      pending.push(this.heard)
      world.begins(this.src)
    }
    pause() {
      this.stop(false)
    }
  }
  Object.assign(globalThis, { Audio: Sound, requestAnimationFrame: () => 0, cancelAnimationFrame: () => undefined })
  vi.stubGlobal('performance', { now: () => now * 1000 })

  const world = {
    pending,
    timers,
    faults,
    voices,
    /** is told of every sound */
    begins: (_file: string): void => undefined,
    /** is told of every message */
    reads: (_text: string): void => undefined,
    wait: (seconds: number, signal: AbortSignal) => until<void>(timers, { at: now + seconds }, signal),
    until: (kind: Pending['kind'], signal: AbortSignal) => until<string>(pending, { kind }, signal),
    /** He looks for a while before he does something. */
    look: () => (now += 2),
    /** Lets the earliest waits end. */
    pass() {
      now = Math.max(now, Math.min(...timers.map(({ at }) => at)))
      for (const timer of timers.filter(({ at }) => at <= now)) timer.end()
    },
    clear() {
      pending.filter(({ kind }) => kind === 'sound').forEach(({ end }) => end())
      pending.length = timers.length = faults.length = now = 0
    },
  }
  return world
})
vi.mock('../../play/task', async (load) => ({ ...(await load<object>()), wait: world.wait }))
vi.mock('../../core/common', async () => {
  const { reactive } = await import('vue')
  return {
    common: reactive({
      activewindow: 'mainwindow',
      split: 0,
      splitlink: 0,
      breaker: 1,
      volume: 100,
      volumee: 100,
      scale: 1,
      heightscale: 100,
    }),
  }
})
vi.mock('../../kit/messages', () => ({
  ask: async () => 'no',
  notifyInfo: (text: string) => world.reads(text),
  notifyError: () => undefined,
  notifyWarning: () => undefined,
  notifyResult: () => true,
}))
/** Strokes are merged before they are saved. */
vi.mock('../../core/unsaved', () => ({ settleWork: () => settled().then(() => true), copyUnsaved: async () => undefined }))
vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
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

/** What stands at an element that was answered. */
interface Standing {
  id: number
  right: boolean
  Title: string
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

  /** what he has given on each page of this round, as it stood there last */
  const given = new Map<number, Standing[]>()
  /** pages on which he has chosen something wrong */
  const erred = new Set<number>()
  /** the element that was scrolled to, and those that he has tapped since */
  let inView: number[] = []
  /** The lesson has stopped at a pause mark, and he hasn't gone on. */
  let isStopped = false
  let tapped: Item0 | undefined
  /** sounds of what he has earned that he hasn't heard yet. Who pauses, or turns the page himself, gives them up. */
  let owed = new Set<string>()

  const store = (expected: Standing[]) =>
    createResultStore(
      {
        async insertResult({ shown }: { shown: string }) {
          const { chosen, changed } = givenAnswers({ Shown: shown })
          const kept = new Map(changed)
          const lost = expected.filter(({ id, right, Title }) =>
            kept.has(id) ? kept.get(id)!.Title !== Title || (kept.get(id)!.Correct === 1) !== right : !chosen.includes(id),
          )
          if (lost.length) world.faults.push(`the record lacks ${JSON.stringify(lost)}, and has ${shown}`)
          return { code: 0, id: 1 }
        },
        getResultList: async () => [],
      } as never,
      1,
      reading.lesson!.ID,
    )
  function saveRound() {
    look()
    void store([...given.values()].flat()).save('一')
    given.clear()
  }

  /** Returns the sounds of the medals that are reached with the stars that he has now. */
  const medalSounds = () =>
    (reader.state.runItem!.itemvmedals ?? [])
      .filter(({ Medal }) => Math.abs(Medal) === reading.getstars.length)
      .map(({ Aufilename }) => Aufilename)

  const reader = scope.run(() =>
    useReader('mainwindow', {
      askForAnswer: (_, signal) => world.until('keyboard', signal).catch(() => undefined),
      async confirmRestart() {
        given.clear()
        return true
      },
      lessonDone: saveRound,
      turnFilm: () => undefined,
      videosShown: (signal, hasRead) => videosShown(pageElement, signal, hasRead),
      scrollToElement: ({ ID }) => (inView = [ID]),
      pageEntered() {
        const { ID } = reader.state.runItem!
        if (filmOf !== ID) film = reader.state.videoID ? new Film(reader.videoEvents) : undefined
        filmOf = ID
        inView = []
        if (isStopped && !turns) world.faults.push('the page turns after a pause mark')
        if (owed.size && !turns) world.faults.push(`the page turns before ${[...owed].join()} is heard`)
        owed = new Set(medalSounds())
        beginFilms(pageElement)
      },
      openLink: () => undefined,
      openBoard: () => undefined,
      back: () => (isLeft = true),
    }),
  )!
  let turns = false
  rootWindow.panes.mainwindow = {
    myself: 'showlessonread',
    start: () => void reader.start(),
    stop() {
      owed.clear()
      reader.stop()
    },
  }
  beginReading({
    ...newLesson,
    Aufilenamec: 'signal: right',
    Aufilenamef: 'signal: wrong',
    Aufilenamep: 'signal: turn',
    ...fields,
    itemvs,
  } as Lesson)
  reader.showPage(1)
  reader.openLesson(1)
  reader.mediaLoaded()

  const { state } = reader
  const facts = pageFacts(state)
  const areas = () => openAreas(state)
  const isGone = ({ ID }: Item0) => !!state.changes.get(ID)?.isGone
  const isMarked = (element: Item0) => state.touched.has(element.ID) && element.Correct <= answerKinds.right
  const tap = (target: Item0) => {
    // A tap before may have led to another page.
    if (isGone(target) || !state.elements.some(({ ID }) => ID === target.ID)) return
    tapped = target
    inView.push(target.ID)
    if (facts.isPlaced) {
      // While it is enlarged, a tap lands on the effect face.
      return state.effectID === target.ID ? reader.clickItem1() : reader.clickElement(target)
    }
    reader.tapAnswer(target)
    const page = state.runItem!
    const isWrong = page.Type === pageTypes.ordering ? !isMarked(target) : target.Correct === answerKinds.wrong
    if (isPicking(taskOn(page, target)) && isWrong) erred.add(page.ID)
  }
  const write = (area: Item0) =>
    reader.write(async () => {
      const { signal } = new AbortController()
      if ((await world.until('whiteboard', signal)) === 'written') keepWriting(area.ID, 'ink')
    })
  const rightAnswer = () => (world.pending.at(-1)?.kind === 'whiteboard' ? 'written' : state.runItem0?.Content || undefined)

  /** Returns what stands on the page as answered. */
  const standing = () =>
    state.elements
      .filter(
        (each) =>
          isMarked(each) && !isGone(each) && (isPicking(taskOn(state.runItem!, each)) || taskOn(state.runItem!, each) === 'fill'),
      )
      .map(({ ID: id, Correct, Title }): Standing => ({ id, right: Correct === answerKinds.right, Title }))
  const isOpen = (answer: Item0) =>
    taskOn(state.runItem!, answer) === 'match'
      ? !isFound(state.given, answer.ID)
      : !standing().some(({ id, right }) => id === answer.ID && right)
  const openAnswers = () => getCorrectItem(state.runItem!).filter((answer) => !isGone(answer) && isOpen(answer))

  world.begins = (file) => {
    owed.delete(file)
    const element = state.elements.find(({ Aufilename }) => Aufilename === file)
    if (isStopped && element && element.ID !== tapped?.ID) world.faults.push(`${file} is read after a pause mark`)
  }

  world.reads = (text) => {
    if (text.startsWith('答对了') && openAnswers().length) world.faults.push(`he reads ${text} although something is wrong`)
  }

  let starred: number[] = []
  /** Compares what he hears and sees. */
  function look() {
    const page = state.runItem!
    if (!state.askedID) {
      const stands = standing()
      // A page that is asked anew has his former answers until it is solved again. What he has matched may be gone.
      const former = (given.get(page.ID) ?? []).filter(({ id }) => !state.changes.get(id)?.isGone)
      const hasAnswered = state.given.some(({ verdict }) => verdict && verdict !== 'early')
      const isAnew = reading.answers.some(({ page: id, isPast }) => id === page.ID && isPast) && !state.isSolved
      given.set(page.ID, hasAnswered && !isAnew ? stands : former)
      const hasStar = reading.getstars.includes(page.ID)
      const open = openAnswers()
      if (hasStar && !starred.includes(page.ID) && open.length) world.faults.push(`a star although ${open[0]!.ID} is open`)
      const isEarned = getCorrectItem(page).length > 0 && !open.length && !erred.has(page.ID)
      if (isEarned && !hasStar) world.faults.push('no star although all is right')
      if (hasStar && !starred.includes(page.ID))
        owed = new Set([...medalSounds(), ...(page.itemvstars ?? []).map(({ Aufilename }) => Aufilename)])
    }
    starred = [...reading.getstars]

    const heard = world.voices().map(({ file }) => file)
    const lit = [
      state.haveread && (state.runItem0 ?? page),
      state.havereadst && page.itemvstatics?.find(({ ID }) => ID === state.staticID),
    ].filter((each) => !!each)
    for (const { ID, Aufilename } of lit)
      if (heard.length && !heard.includes(Aufilename)) world.faults.push(`${ID} lights up while ${heard[0]} is heard`)
    const read = state.haveread !== 0 && facts.isPlaced && state.runItem0
    if (read && !inView.includes(read.ID)) world.faults.push(`${read.ID} is read out of sight`)

    const { step, aside } = state.play
    const waits = !world.pending.length && !isTimed() && film?.paused !== false && !aside
    if (!waits || !facts.isPlaced) return
    const isPause = step.does === 'element' && taskOn(page, state.runItem0!) === 'pause'
    // He can also end a mark's own sound, and goes on with the next answer.
    isStopped ||= isPause && reader.mode() === 'paused'
    const asked = isPause ? [state.runItem0!] : facts.asks() && !reader.leads.value ? [...openAnswers(), ...areas()] : []
    if (asked.length && step.does === 'element') asked.push(state.runItem0!)
    if (asked.length && !asked.some(({ ID }) => inView.includes(ID))) world.faults.push(`${asked[0]!.ID} is asked out of sight`)
  }

  const goesOn = (move: () => unknown) => () => {
    isStopped = false
    owed.clear()
    return move()
  }
  const turn = (move: () => unknown) => () => {
    turns = true
    move()
    turns = false
  }

  return {
    reader,
    /** Returns how many seconds of the page's film were seen. */
    filmSeen: () => film?.seen ?? 0,
    isLeft: () => isLeft,
    /** Returns what was wrong with what he heard and saw. */
    faults() {
      if (!isLeft) look()
      return world.faults
    },
    /** Everything that a child can do now. */
    moves: (): [string, () => unknown][] => [
      // What he does more often than the rest.
      ...[1, 2, 3].flatMap((): [string, () => unknown][] => [
        ['watches', watch],
        ['way on', goesOn(() => reader.leads.value && reader.goOn())],
        ['ends', () => world.pending.at(-1)?.end(rightAnswer())],
      ]),
      ['is wrong', () => world.pending.at(-1)?.end('99')],
      ['is closed', () => world.pending.at(-1)?.end()],
      ['film', () => film?.paused === false && film.show()],
      ['stops film', () => film?.pause()],
      ['waits', () => world.timers.length && world.pass()],
      ['下一页', turn(() => reader.forword1(true))],
      ['swipe', turn(() => reader.forword1())],
      ['上一页', turn(reader.back1)],
      ['title', reader.readQuestion],
      ['播放', goesOn(setstay)],
      ['下一个', goesOn(reader.forword0)],
      ['上一个', goesOn(reader.back0)],
      ['again', goesOn(reader.controls.readAgain)],
      ['page 1', turn(() => reader.handleCurrentChange(1))],
      ['pause', stopPanes],
      ...state.elements.flatMap((each): [string, () => unknown][] => [
        [`taps ${each.Title}`, turn(() => tap(each))],
        [`answers ${each.Title}`, () => answer(each, each.Content)],
        [`mistakes ${each.Title}`, () => answer(each, '99')],
        [
          `fails ${each.Title}`,
          async () => {
            for (let i = 0; i < 3; i++) {
              await answer(each, '99')
              await settled()
            }
          },
        ],
      ]),
      ...(state.runItem!.itemvstatics ?? []).map((each): [string, () => unknown] => [
        `taps ${each.Title}`,
        turn(() => isGone(each) || reader.clickLink(each)),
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
      (facts.asks() && (areas().length > 0 || openAnswers().length > 0)),
    watch,
    /** Does only what the page asks for or shows. */
    async obey() {
      isStopped = false
      world.look()
      if (world.pending.length) return world.pending.at(-1)!.end(rightAnswer())
      if (reader.leads.value) return goesOn(reader.goOn)()
      if (film?.paused === false) return film.show()
      if (isTimed()) return world.pass()
      const answer = toFind()
      return answer ? tap(answer) : write(areas()[0]!)
    },
  }

  /** Lets go on what goes on by itself, until it waits for the child. */
  async function watch() {
    for (let steps = 0; steps < 100; steps++) {
      if (world.pending.length && world.pending.at(-1)!.kind !== 'sound') return
      if (world.pending.length) world.pending.at(-1)!.end()
      else if (film?.paused === false) film.show()
      else if (isTimed()) world.pass()
      else return
      await settled()
      look()
    }
  }
  /** Answers an element at once. */
  async function answer(element: Item0, input: string) {
    turn(() => tap(element))()
    await settled()
    if (input) world.pending.find(({ kind }) => kind === 'keyboard')?.end(input)
  }
  /** A wait of the page itself, and not only the clock of a star. */
  function isTimed() {
    return world.timers.length > 0 && !!running(state.play)
  }
  /** An answer that a tap can find now. */
  function toFind() {
    const due = stillToFind(state).find((answer) => !isGone(answer) && !isDone(state.given, answer.ID))
    return state.elements.find(({ ID }) => ID === due?.ID)
  }
}
