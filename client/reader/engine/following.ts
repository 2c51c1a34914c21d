import type { Item0 } from '../../../records/item0'
import { playEffect, speak } from '../../play/narration'
import { type Task, useTask, wait } from '../../play/task'
import { common } from '../../core/common'
import { isActive, linkOf } from './links'
import type { Reader } from './types'
import { reading } from './reading'

/** Static elements that speak or lead somewhere, and what stars and medals do by themselves. */
export function following(reader: Reader, main: Task) {
  const { state } = reader
  // What shows by the clock goes on when reading stops; what sounds or turns by it is withdrawn.
  const [starClock, medalClock] = [useTask(), useTask()]
  const [starActs, medalActs, delayed] = [useTask(), useTask(), useTask()]

  /** Follows an element with a link or a sound. A second click stops the sound; by itself it interrupts none. */
  function clickLink(element: Item0, automatic = false) {
    const speaking = state.havereadst !== 0
    common.stay = 1
    if (element.Aufilename) {
      if (speaking && !automatic && state.staticID === element.ID) main.stop()
      else if (!speaking || !automatic) speakStatic(element)
    }
    const link = linkOf(element)
    if (!link) return
    if (link === 'board') return reader.openBoard(element.Content)
    if ('address' in link) return reader.openLink(link.address, element.Title)
    const page = Math.min(Math.max(1, link.page), state.total)
    if (page !== state.currentPage) reader.handleCurrentChange(page)
  }

  function speakStatic(element: Item0) {
    main.begin((signal) =>
      speak({ file: element.Aufilename, lead: element.Pointspeed }, { signal, progress: (part) => (state.havereadst = part) }),
    )
    state.staticID = element.ID
  }

  function follow(element: Item0) {
    if (isActive(element)) clickLink(element, true)
    playEffect(element.Aufilename0)
  }

  /** The star comes at once; its elements act a second after they show, or after the star takes them away. */
  function earnStar() {
    const { ID, itemvstars = [] } = state.runItem!
    if (!reading.getstars.includes(ID)) {
      reading.getstars.push(ID)
      reading.haveDraw = true
    }
    state.showstar = 2
    starClock.begin(async (signal) => {
      for (state.starEffect = 0; ; state.starEffect++) await wait(1, signal)
    })
    starActs.begin((signal) =>
      Promise.all(
        itemvstars
          .filter(({ Star }) => Star)
          .map(async (star) => {
            await wait(star.Star > 0 ? star.Star + 1 : 1, signal)
            follow(star)
          }),
      ),
    )
    startMedals()
  }

  /** Medals act once, when the number of stars is just theirs. */
  function startMedals() {
    const { itemvmedals = [] } = state.runItem!
    if (!itemvmedals.length) return
    medalClock.begin(async (signal) => {
      for (state.medalEffect = 0; ; state.medalEffect++) await wait(2, signal)
    })
    medalActs.begin(async (signal) => {
      await wait(2, signal)
      itemvmedals.filter(({ Medal }) => Math.abs(Medal) === reading.getstars.length).forEach(follow)
    })
  }

  /** Another page is on show. */
  function entered() {
    starClock.stop()
    medalClock.stop()
    withdraw()
    if (state.runItem) startMedals()
  }

  /** A sound to come; the next step, a new page or the end of the screen withdraws it. */
  const later = (seconds: number, act: () => void) => delayed.begin((signal) => wait(seconds, signal).then(act))

  function withdraw() {
    for (const pending of [starActs, medalActs, delayed]) pending.stop()
  }

  return { clickLink, earnStar, entered, later, withdraw }
}
