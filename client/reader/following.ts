import type { Item0 } from '../../records/item0'
import { playEffect, speak } from '../play/narration'
import { type Task, wait } from '../play/task'
import type { Reader } from './parts'
import { reading } from './reading'

/** Static elements that speak or lead somewhere, and the clocks of stars and medals. */
export function following(reader: Reader, tasks: { main: Task; star: Task; medal: Task; delayed: Task }) {
  const { state } = reader

  /** Follows an element with a link or a sound. By a click a second one stops the sound; by itself it never interrupts. */
  function clickLink(element: Item0, automatic = false) {
    const speaking = state.staticID === element.ID && state.havereadst !== 0
    reader.stopPlaying()
    state.haveread = 0
    if (element.Aufilename) {
      if (!speaking) {
        state.staticID = element.ID
        tasks.main.begin((signal) =>
          speak(
            { file: element.Aufilename, lead: element.Pointspeed },
            { signal, progress: (part) => (state.havereadst = part) },
          ),
        )
      } else if (!automatic) {
        tasks.main.stop()
      }
    }
    const link = element.Link.trim()
    if (/^\d+$/.test(link)) {
      const page = Math.min(Math.max(1, Number(link)), state.total)
      if (page !== state.currentPage) reader.handleCurrentChange(page)
    } else if (link) reader.openLink(link, element.Title)
  }

  const follow = (element: Item0) => {
    if (element.Link || element.Aufilename) clickLink(element, true)
    playEffect(element.Aufilename0)
  }

  /** One tick after another, until the page is left. */
  async function tick(seconds: number, signal: AbortSignal, act: () => void) {
    for (;;) {
      await wait(seconds, signal)
      act()
    }
  }

  /** The star comes at once; its elements act a second after they show. */
  function earnStar() {
    const page = state.runItem!
    if (!reading.getstars.includes(page.ID)) reading.getstars.push(page.ID)
    state.showstar = 2
    state.starEffect = 0
    tasks.star.begin((signal) =>
      tick(1, signal, () => {
        for (const star of page.itemvstars ?? []) {
          if (star.Star > 0 ? star.Star === state.starEffect : star.Star < 0 && state.starEffect === 0) follow(star)
        }
        state.starEffect++
      }),
    )
    startMedals()
  }

  /** Medals act once, when the number of stars is just theirs. */
  function startMedals() {
    const medals = state.runItem?.itemvmedals ?? []
    state.medalEffect = 0
    tasks.medal.stop()
    if (!medals.length) return
    tasks.medal.begin((signal) =>
      tick(2, signal, () => {
        if (state.medalEffect === 0) medals.filter(({ Medal }) => Math.abs(Medal) === reading.getstars.length).forEach(follow)
        state.medalEffect++
      }),
    )
  }

  function entered() {
    tasks.star.stop()
    tasks.delayed.stop()
    startMedals()
  }

  /** A delayed sound; the next step, a new page or the end of the screen withdraws it. */
  const later = (seconds: number, act: () => void) => tasks.delayed.begin((signal) => wait(seconds, signal).then(act))

  return { clickLink, earnStar, entered, later }
}
