import type { Task } from '../../play/pageKinds'
import type { PlayedCue } from './cues'

/*
 * What a page does. It takes its steps one after another: it says its title, reads its elements, shows its films, waits for what
 * it asks, praises, shows what was earned, and turns. An aside comes between, such as a tapped picture that speaks. `next` is the
 * only place where this changes, and everything else follows from the value: what is heard, what moves, and what leads on.
 */

/** What has begun is heard to its end, also where the page then waits. */
export type Step =
  /** `ready` resolves when the media are there. */
  | { does: 'title'; begun?: boolean; isStart?: boolean; ready?: Promise<void> }
  /** reads an element, or lets the child do what it asks */
  | { does: 'element'; id: number; begun?: boolean; byTap?: boolean }
  | { does: 'films' }
  /** waits for answers, or for writing */
  | { does: 'asks' }
  /** plays the sound that follows the last right answer */
  | { does: 'praises' }
  /** shows what was earned, for as long as the page stays */
  | { does: 'closes' }
  | { does: 'turns' }
  /** It is the child's turn to turn the page. */
  | { does: 'rests' }
  /** The lesson has ended here. */
  | { does: 'over' }

/** Comes between, and the page goes on after it. */
export type Aside =
  | { does: 'static'; id: number }
  /** speaks to a film that shows */
  | { does: 'cue'; cue: PlayedCue; from: number }
  /** An answer in a grid was tapped. `right` is missing where it is not judged. */
  | { does: 'answer'; id: number; right?: boolean }
  /** the whiteboard is open for the child to write on */
  | { does: 'writes'; open(): Promise<void> }

/** `held`: the child has a question, or his tap has paused it. It goes on when he has answered, or turns the page. */
export type Mode = 'playing' | 'held' | 'paused'

export interface Play {
  mode: Mode
  step: Step
  aside?: Aside
  /** The child came back to a page that he has solved. It stays until he goes on. */
  isRevisit: boolean
  /** how many taps were heard since the page was solved */
  heard: number
  /** The last answer was found in a step that is still heard. The page's praise comes after it. */
  isPraised?: boolean
  /** the pause mark at which reading has stopped. It goes on from there, whatever is tapped meanwhile. */
  stoppedAt?: number
}

export type Happening =
  /** A page is shown, in silence where it follows another pane. */
  | { what: 'entered'; silent?: boolean; isStart?: boolean; ready?: Promise<void> }
  /** What was heard, shown or asked is over, or has failed. */
  | { what: 'ended' }
  /** 播放 or 暂停 was pressed, or something paused the page from outside. */
  | { what: 'played' | 'paused' }
  /** An element is to be read, or the title where `id` is 0. */
  | { what: 'tapped'; id: number }
  /** A question came up. */
  | { what: 'asked' }
  /** The child has ended what was heard or shown. */
  | { what: 'silenced' }
  | { what: 'interrupted'; by: Aside; holds?: boolean }
  /** The last answer was found or the last area written on; `praised` where the page has a sound for that. */
  | { what: 'solved'; praised: boolean }
  | { what: 'finished' }

/** What the page itself says. */
export interface PageFacts {
  isPlaced: boolean
  /** The child has found all answers on an earlier visit. */
  isSolved(): boolean
  /** There are answers to find. */
  hasQuestion(): boolean
  /** There are answers to find, or areas to write on. */
  asks(): boolean
  /** Only the child knows when he has seen enough, or where he goes from here. */
  isOpenEnded(): boolean
  /** Returns the element to read after another, or the first after 0. */
  elementAfter(id: number): number | undefined
  /** Returns the element that was read last, or is still being read. */
  current(): number
  taskOf(id: number): Task
  /** What it asked for is done. */
  isAnswered(id: number): boolean
}

export const atRest: Play = { mode: 'paused', step: { does: 'title' }, isRevisit: false, heard: 0 }

/** What a child taps on a solved page is heard, but he can't keep it from turning for ever. */
const mostHeard = 5

/** Reading stops at these by itself, and passes them when 播放 is pressed. Questions stay open, and the page waits for them at its end. */
const stops: Record<Task, boolean> = {
  hear: false,
  follow: false,
  fill: false,
  order: true,
  choose: true,
  match: true,
  pause: true,
}

/** Returns what is heard, shown or asked now. It ends by itself, or through what the child does. Nothing is a page at rest. */
export function running({ mode, step, aside }: Play): Step | Aside | undefined {
  if (aside) return aside
  if ('begun' in step && step.begun) return step
  const waits = step.does === 'asks' || step.does === 'rests' || step.does === 'over'
  return step.does === 'praises' || (mode === 'playing' && !waits) ? step : undefined
}

/** Returns the play after an element was read, or before the first. */
function readOn(play: Play, id: number, page: PageFacts): Play {
  const next = page.elementAfter(id)
  if (!next) return { ...play, step: page.isPlaced ? { does: 'films' } : lastSteps(play, page) }
  const task = page.taskOf(next)
  const step: Step = { does: 'element', id: next, begun: !stops[task] }
  // A question is the child's turn. A mark ends playing, until 播放 is pressed.
  if (task === 'pause') return { ...play, mode: 'paused', step, stoppedAt: next }
  return { ...play, mode: stops[task] ? 'held' : play.mode, step }
}

function lastSteps({ isRevisit }: Play, page: PageFacts): Step {
  if (page.asks()) return { does: 'asks' }
  return { does: isRevisit || page.isOpenEnded() ? 'rests' : 'closes' }
}

function stepOver(play: Play, page: PageFacts): Play {
  const { step } = play
  if (play.isPraised) return { ...play, step: { does: 'praises' }, isPraised: false }
  if (step.does === 'title') return readOn(play, 0, page)
  if (step.does === 'element') return readOn(play, step.id, page)
  return { ...play, step: step.does === 'closes' ? { does: 'turns' } : lastSteps(play, page) }
}

/** The step stays where it is, and nothing of it is heard until the page goes on. */
const quiet = (step: Step): Step => ('begun' in step ? { ...step, begun: false } : step)

/** Returns what the page does after something has happened. */
export function next(play: Play, happening: Happening, page: PageFacts): Play {
  const { mode, step, aside } = play
  const held = mode === 'playing' ? 'held' : mode
  const goesOn = mode === 'held' ? 'playing' : mode
  switch (happening.what) {
    case 'entered': {
      const { silent, isStart, ready } = happening
      return {
        ...atRest,
        mode: silent ? held : goesOn,
        step: { does: 'title', begun: !silent, isStart, ready },
        isRevisit: page.isSolved(),
      }
    }
    case 'ended': {
      if (aside) {
        const after = { ...play, aside: undefined }
        return step.does === 'asks' && !page.asks() ? stepOver(after, page) : after
      }
      // He has filled in one blank, and the page goes on to the next.
      const isFilled = mode === 'held' && step.does === 'element' && page.taskOf(step.id) === 'fill' && page.isAnswered(step.id)
      if (isFilled) return stepOver({ ...play, mode: 'playing' }, page)
      return mode === 'playing' || step.does === 'praises' || play.isPraised
        ? stepOver(play, page)
        : { ...play, step: quiet(step) }
    }
    case 'played': {
      const after: Play = { ...play, mode: 'playing', aside: undefined, isRevisit: false, stoppedAt: undefined }
      // Nothing on a question page is read by itself. What is being read goes on.
      if (!page.isPlaced) return 'begun' in step && step.begun ? after : { ...after, step: lastSteps(after, page) }
      if (step.does === 'films') return { ...after, step: { does: 'films' } }
      const id = play.stoppedAt ?? page.current()
      if (!id) return { ...after, step: { does: 'title', begun: true, isStart: true } }
      const task = page.taskOf(id)
      const isPassed = task !== 'pause' && (stops[task] || task === 'follow' || page.isAnswered(id))
      return isPassed ? readOn(after, id, page) : { ...after, step: { does: 'element', id, begun: true } }
    }
    case 'paused':
      return {
        ...play,
        mode: 'paused',
        aside: undefined,
        step: step.does === 'praises' ? lastSteps(play, page) : quiet(step),
      }
    case 'tapped':
      return {
        ...play,
        aside: undefined,
        step: happening.id ? { does: 'element', id: happening.id, begun: true, byTap: true } : { does: 'title', begun: true },
      }
    case 'asked':
      // A question above its answers waits for them anyway.
      return page.isPlaced && page.hasQuestion() ? { ...play, mode: held } : play
    case 'silenced':
      return { ...play, mode: held, aside: undefined, step: quiet(step) }
    case 'interrupted': {
      const isSolved = step.does === 'praises' || step.does === 'closes'
      if (isSolved && !page.isPlaced && mode === 'playing' && play.heard >= mostHeard) return play
      const after: Play = {
        ...play,
        mode: happening.holds ? held : mode,
        aside: happening.by,
        step: quiet(step),
        heard: play.heard + Number(isSolved),
      }
      // What was cut short by a film's voice is not said again, and neither is the title.
      if (after.mode === 'playing' && step.does === 'title') return readOn(after, 0, page)
      return after.mode === 'playing' && step.does === 'element' && happening.by.does === 'cue'
        ? readOn(after, step.id, page)
        : after
    }
    case 'solved': {
      const after: Play = { ...play, mode: goesOn, isRevisit: false, heard: 0 }
      if (happening.praised && running(play) === step) return { ...after, isPraised: true }
      if (happening.praised) return { ...after, step: { does: 'praises' } }
      return running(play) || after.mode !== 'playing' ? after : stepOver(after, page)
    }
    case 'finished':
      return { ...play, mode: 'paused', aside: undefined, step: { does: 'over' } }
  }
}

export type WayOn = '播放' | '下一页' | '完成' | '学完了'

/**
 * Returns what the child presses to go on. There is something whenever nothing is heard, moves or is asked, so that nobody is ever
 * stuck.
 */
export function wayOn(play: Play, page: PageFacts, isLast: boolean): WayOn | undefined {
  const { mode, step } = play
  if (running(play)) return undefined
  if (step.does === 'over') return '学完了'
  const task = step.does === 'element' ? page.taskOf(step.id) : undefined
  const isAsked = step.does === 'asks' || (task && (task === 'fill' || stops[task]) && task !== 'pause')
  if (mode !== 'paused' && isAsked && page.asks()) return undefined
  const isDone = step.does === 'closes' || step.does === 'rests' || step.does === 'turns'
  if (!isDone) return '播放'
  return isLast ? '完成' : '下一页'
}
