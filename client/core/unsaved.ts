import { getCurrentScope, onScopeDispose } from 'vue'
import { withSpinner } from './api/http'
import { unlessLeft } from './api/send'
import { report } from './report'

/** Work that isn't stored yet. It is unsaved from its first stroke or letter on, also while it is merged, encoded or sent. */
export interface Work {
  /** What it can't outlast. What goes with a screen also goes when its user signs out, and that when the tab is closed. */
  goesWith: Ending
  /** What the question calls it. It names only what `save` really keeps. */
  name(): string
  isUnsaved(): boolean
  /** Answers the same for the copies, where `isUnsaved` would stop the browser: large work is compared in time slices. */
  findUnsaved?(): Promise<boolean>
  /** Resolves when what is under way has ended: merging, encoding, a save that runs. It asks nothing. */
  settle?(): Promise<unknown>
  /** Saves the work, shows the outcome, and returns whether all of it is stored. Without it the work can only be given up. */
  save?(): Promise<boolean>
  /** Returns whether other unsaved work can't go on without this, which is then copied with it. */
  isNeeded?(): boolean
  /**
   * Leaves a copy on this device, with which its owner can go on after the page was closed unasked. It waits for what is being
   * merged, but not for a save, whose answer may never come.
   */
  putAside?(): Promise<unknown>
  /** Deletes the copy, if there is one. */
  forget?(): Promise<unknown>
}

const endings = ['screen', 'session', 'tab'] as const
type Ending = (typeof endings)[number]

const held = new Set<Work>()

/** Registers work with every way out, for the life of the current scope. */
export function holdWork(work: Work): Work {
  held.add(work)
  if (getCurrentScope())
    onScopeDispose(() => {
      held.delete(work)
      forget(work)
    })
  return work
}

const forget = (work: Work) => void work.forget?.().catch(console.error)

const wantsCopy = async (work: Work) =>
  held.has(work) && (!!work.isNeeded?.() || (work.findUnsaved ? await work.findUnsaved() : work.isUnsaved()))

/** When each piece of work may be copied again. Large work, whose copy takes a while, is copied less often. */
const due = new WeakMap<Work, number>()

async function copy(work: Work) {
  const start = performance.now()
  due.set(work, Infinity)
  await work.putAside!().catch(console.error)
  const end = performance.now()
  due.set(work, end + 3 * (end - start))
  // It may have been saved or given up meanwhile.
  if (!(await wantsCopy(work))) forget(work)
}

/**
 * Keeps the copies up to date; a save calls it too, so that nothing is offered again that is stored. A device without room for
 * them, or a private window, has none.
 */
export async function copyUnsaved(works: readonly Work[] = [...held]) {
  const keepOrForget = async (work: Work) => {
    if (!(await wantsCopy(work))) forget(work)
    else if (work.putAside) await copy(work)
  }
  await Promise.all(works.map(keepOrForget))
}

/** What a way out ends, or the one piece of work that it drops. */
type Ended = Ending | Work

const endedBy = (ended: Ended) =>
  typeof ended === 'object' ? [ended] : [...held].filter(({ goesWith }) => endings.indexOf(goesWith) <= endings.indexOf(ended))

export const isUnsaved = (ended: Ended) => endedBy(ended).some((work) => work.isUnsaved())

/**
 * Waits for all that is being merged, encoded or saved, and returns whether that succeeded. What has failed stays unsaved.
 */
export async function settleWork(ended: Ended): Promise<boolean> {
  const outcomes = await Promise.allSettled(endedBy(ended).map((work) => work.settle?.()))
  return outcomes.every(({ status }) => status === 'fulfilled')
}

async function decide(ended: Ended): Promise<boolean> {
  if (!isUnsaved(ended)) return true
  // A save that has asked for code of an older client waits for this answer itself.
  await withSpinner(unlessLeft(settleWork(ended))).catch(() => undefined)
  const unsaved = endedBy(ended).filter((work) => work.isUnsaved())
  const ask = (works: Work[], question: string, yes: string, no?: string) =>
    report.ask(`${works.map(({ name }) => name()).join('，')}还没有保存，${question}`, { yes, no })

  const savable = unsaved.filter(({ save }) => save)
  if (savable.length) {
    const decision = await ask(savable, '要先保存吗？', '保存', '不保存')
    if (decision === 'closed') return false
    if (decision === 'yes') {
      for (const work of savable) if (!(await work.save!())) return false
      // Something may have been written meanwhile, and the rest is still to be asked about.
      return decide(ended)
    }
  }
  const others = unsaved.filter(({ save }) => !save)
  return !others.length || (await ask(others, '要放弃吗？', '放弃')) === 'yes'
}

const deciding = new Map<Ended, Promise<boolean>>()

/**
 * Every way out asks this first, and goes on only if it returns true: nothing is unsaved, or the user has saved it or given it
 * up. A second tap waits for the answer to the first.
 */
export function mayLeave(ended: Ended): Promise<boolean> {
  const decision = deciding.get(ended) ?? decide(ended).finally(() => deciding.delete(ended))
  deciding.set(ended, decision)
  return decision
}

/** Lets go of all work when the page is about to go, and returns it. The copies stay. */
export function leaveWork() {
  const left = [...held]
  held.clear()
  return left
}

/** Drops all work, once its owner has agreed and the page is about to go. */
export const dropWork = () => leaveWork().forEach(forget)

// The browser asks before it closes the page, which also gives what is under way time to finish.
globalThis.addEventListener?.('beforeunload', (event) => {
  if (!isUnsaved('tab')) return
  event.preventDefault()
  void settleWork('tab')
})

/**
 * An iPad asks nothing, and gives a page no time when it is closed. So work is copied whenever its user pauses, but not between
 * the strokes of a character, which would falter.
 */
const pauseMs = 800
let pause: ReturnType<typeof setTimeout>
export function copyAfterPause(ms = pauseMs) {
  clearTimeout(pause)
  pause = setTimeout(() => {
    const works = [...held]
    const isDue = (work: Work) => (due.get(work) ?? 0) <= performance.now()
    if (!works.every(isDue)) copyAfterPause()
    void copyUnsaved(works.filter(isDue))
  }, ms)
}
/** An answer is complete, so its copy doesn't wait for a pause. */
export const copyAnswers = () => copyAfterPause(0)
for (const event of ['pointerup', 'keyup']) globalThis.addEventListener?.(event, () => copyAfterPause(), true)
globalThis.document?.addEventListener('visibilitychange', () => {
  if (!document.hidden) return
  void settleWork('tab')
  void copyUnsaved()
})
