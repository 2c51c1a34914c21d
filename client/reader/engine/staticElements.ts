import { isPlacedPage } from '../../../records/item'
import type { Item0 } from '../../../records/item0'
import { playEffect, speak, speechOver } from '../../play/narration'
import { linkOf } from './links'
import type { Happening } from './play'
import type { ReaderState } from './state'

export interface LinkHost {
  /** Shows a page of the web. One that opens by itself, not after a tap, waits for a tap. */
  openLink(address: string, byTap: boolean): void
  /** Opens the question board with this text as the question. */
  openBoard(question: string): void
}

interface Dependencies {
  host: LinkHost
  happen(happening: Happening): void
  goToPage(page: number): void
}

/** Plays the sounds and follows the links of static elements, stars and medals. */
export function createStaticElements(state: ReaderState, { host, happen, goToPage }: Dependencies) {
  /** Plays an element's sound and follows its link. A second click stops the sound; an automatic call interrupts none. */
  function clickLink(element: Item0, automatic = false, byTap = !automatic) {
    const isSpeaking = state.havereadst !== 0
    const link = linkOf(element)
    // A question page stays for its answers anyway, and once they are found nothing keeps it from turning.
    const holds = !!link || isPlacedPage(state.runItem!.Type)
    const isSecondClick = isSpeaking && !automatic && state.staticID === element.ID
    if (element.Aufilename && !isSecondClick && !(isSpeaking && automatic))
      happen({ what: 'interrupted', by: { does: 'static', id: element.ID }, holds })
    else if (isSecondClick || link) happen({ what: 'silenced' })
    if (!link) return
    if (link === 'board') return host.openBoard(element.Content)
    if ('address' in link) return host.openLink(link.address, byTap)
    const page = Math.min(Math.max(1, link.page), state.total)
    if (page !== state.currentPage) goToPage(page)
  }

  /** Activates a star or medal without a click, when nobody is speaking. */
  async function trigger(element: Item0, signal: AbortSignal) {
    await speechOver(signal)
    playEffect(element.Aufilename0)
    if (linkOf(element)) clickLink(element, true)
    else await speak({ file: element.Aufilename, lead: 0 }, { signal })
  }

  return { clickLink, trigger }
}
