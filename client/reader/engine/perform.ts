import { elementsOf, isPlacedPage, isReadingPage } from '../../../records/item'
import type { Item0 } from '../../../records/item0'
import { common } from '../../core/common'
import { playEffect, speak } from '../../play/narration'
import { isFilling, taskOn } from '../../play/pageKinds'
import { wait } from '../../play/task'
import type { Answering } from './answering'
import { leadsToPage } from './links'
import type { Aside, Happening, Step } from './play'
import { verdictSound } from './reading'
import { isStarMissed, type ReaderState } from './state'

export interface PerformingHost {
  /** Resolves when the page's films have been shown to their end. Those that repeat are waited for only where nothing is read. */
  videosShown(signal: AbortSignal, hasRead: boolean): Promise<void>
}

interface Dependencies {
  host: PerformingHost
  answering: Answering
  happen(happening: Happening): void
  followLink(element: Item0, byTap: boolean): void
  turn(): void
  /** Resolves when the stars and medals have had their say. */
  triggersOver(signal: AbortSignal): Promise<void>
}

/** A child sees what a star has changed, or reads why there is none, for this many seconds before the page turns. */
const starStay = 4

const elementStay = (staytime: number) => (common.showstaytiemI0 ? common.staytiemI0 : staytime)

/** Lets the steps and asides of a page be heard and seen. Each resolves when it is over. */
export function createPerformer(state: ReaderState, { host, answering, happen, followLink, turn, triggersOver }: Dependencies) {
  const say = (clip: Pick<Item0, 'Aufilename' | 'Pointspeed'>, signal: AbortSignal, silent = false) =>
    speak(
      { file: clip.Aufilename, lead: clip.Pointspeed },
      { signal, volume: silent ? 0 : undefined, progress: (fraction) => (state.haveread = fraction) },
    )

  const sayStatic = (id: number, signal: AbortSignal, from?: number) => {
    const { Aufilename: file, Pointspeed: lead } = elementsOf(state.runItem!).find(({ ID }) => ID === id)!
    state.staticID = id
    return speak({ file, lead }, { signal, from, progress: (fraction) => (state.havereadst = fraction) })
  }

  /** Reads one element: judges it, shows its effect face, plays its sound, and lets the child answer what it asks. */
  async function read(element: Item0, signal: AbortSignal, byTap: boolean, silent: boolean) {
    const page = state.runItem!
    const verdict = answering.judgeRead(element, byTap)
    if (verdict === 'refused') return
    if (isReadingPage(page.Type)) state.effectID = element.ID
    // Autoplay only reads what leads to a page. It would never let the child choose, and might go in a circle.
    if (taskOn(page, element) === 'follow' && (byTap || !leadsToPage(element))) return followLink(element, byTap)
    if (verdict === 'read') return say(element, signal, silent)
    happen({ what: 'asked' })
    const question = say(element, signal, silent)
    await Promise.all([question, answering.answer(element, question, signal)])
    if (!isReadingPage(page.Type)) return
    await wait(elementStay(element.Staytime), signal)
    state.effectID = 0
  }

  /** Reads an element as often as the settings say. The last plays are silent, for the child to read along. */
  async function readElement({ id, byTap }: Extract<Step, { does: 'element' }>, signal: AbortSignal) {
    const element = state.elements.find(({ ID }) => ID === id)!
    state.repeatI = common.repeatI + common.repeatIf
    for (let isTap = !!byTap; ; isTap = false) {
      await read(element, signal, isTap, !isTap && state.repeatI < common.repeatIf)
      if (isFilling(taskOn(state.runItem!, element))) return
      await wait(elementStay(element.Staytime), signal)
      if (!state.playing || state.repeatI <= 0) return
      state.repeatI--
    }
  }

  /** Says the page's own text. While playing its elements follow; a page that begins without a sound begins with them. */
  async function sayTitle({ isStart, ready }: Extract<Step, { does: 'title' }>, signal: AbortSignal) {
    const page = state.runItem!
    await ready
    await say(page, signal)
    if (!state.playing) return
    if (isPlacedPage(page.Type)) await wait(isStart && !page.Aufilename ? 0 : page.Staytime1, signal)
    else await wait(elementStay(page.Staytime), signal)
  }

  /** Stars appear `Star - 1` seconds after the last answer, or hide after `Effect` seconds. */
  async function close(signal: AbortSignal) {
    const { itemvstars = [], Staytime } = state.runItem!
    const changes = itemvstars.filter(({ Star }) => Star).map(({ Star, Effect }) => (Star > 0 ? Star - 1 : Number(Effect)))
    if (state.starEffect >= 0 && changes.length) await wait(Math.max(...changes) + starStay, signal)
    else if (state.isSolved && isStarMissed(state)) await wait(starStay, signal)
    await triggersOver(signal)
    await wait(common.showstaytiemI ? common.staytiemI : Staytime, signal)
  }

  /** Plays the verdict's sound, and a second later the answer's own. */
  async function sayAnswer({ id, right }: Extract<Aside, { does: 'answer' }>, signal: AbortSignal) {
    const answer = state.elements.find(({ ID }) => ID === id)!
    const verdict = right === undefined ? '' : verdictSound(answer, right)
    playEffect(verdict)
    if (verdict) await wait(1, signal)
    await say(answer, signal)
  }

  return async function perform(now: Step | Aside, signal: AbortSignal): Promise<void> {
    switch (now.does) {
      case 'title':
        return sayTitle(now, signal)
      case 'element':
        return readElement(now, signal)
      case 'films':
        return host.videosShown(signal, state.currentID > 0)
      case 'praises':
        return speak({ file: state.runItem!.Aufilename0, lead: 0 }, { signal })
      case 'closes':
        return close(signal)
      case 'turns':
        return turn()
      case 'static':
        return sayStatic(now.id, signal)
      case 'cue':
        return sayStatic(now.cue.ID, signal, now.from)
      case 'answer':
        return sayAnswer(now, signal)
      case 'writes':
        return now.open()
      case 'asks':
      case 'rests':
      case 'over':
    }
  }
}
