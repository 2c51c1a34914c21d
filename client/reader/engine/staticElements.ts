import { isPlacedPage } from '../../../records/item'
import type { Item0 } from '../../../records/item0'
import { playStates } from '../../../records/playback'
import { common } from '../../core/common'
import { playEffect, speak } from '../../play/narration'
import type { Task } from '../../play/task'
import { linkOf } from './links'
import type { ReaderState } from './state'

export interface LinkHost {
  /** Shows a page of the web. One that opens by itself, not after a tap, waits for a tap. */
  openLink(address: string, byTap: boolean): void
  /** Opens the question board with this text as the question. */
  openBoard(question: string): void
}

interface Dependencies {
  host: LinkHost
  goToPage(page: number): void
}

/** Plays the sounds and follows the links of static elements, stars and medals. */
export function createStaticElements(state: ReaderState, narration: Task, { host, goToPage }: Dependencies) {
  /** Plays an element's sound and follows its link. A second click stops the sound; an automatic call interrupts none. */
  function clickLink(element: Item0, automatic = false, byTap = !automatic) {
    const speaking = state.havereadst !== 0
    const link = linkOf(element)
    // A question page stays for its answers anyway, and once they are found nothing keeps it from turning.
    if (link || isPlacedPage(state.runItem!.Type)) common.stay = playStates.paused
    if (element.Aufilename) {
      if (speaking && !automatic && state.staticID === element.ID) narration.stop()
      else if (!speaking || !automatic) speakStatic(element)
    }
    if (!link) return
    if (link === 'board') return host.openBoard(element.Content)
    if ('address' in link) return host.openLink(link.address, byTap)
    const page = Math.min(Math.max(1, link.page), state.total)
    if (page !== state.currentPage) goToPage(page)
  }

  function speakStatic(element: Item0) {
    const progress = (fraction: number) => (state.havereadst = fraction)
    narration.begin((signal) => speak({ file: element.Aufilename, lead: element.Pointspeed }, { signal, progress }))
    state.staticID = element.ID
  }

  /** Activates a star or medal without a click. Only one that leads elsewhere interrupts what is being read. */
  function trigger(element: Item0) {
    if (linkOf(element)) clickLink(element, true)
    else playEffect(element.Aufilename, common.volume)
    playEffect(element.Aufilename0)
  }

  return { clickLink, trigger }
}
