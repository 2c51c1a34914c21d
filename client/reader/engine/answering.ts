import { pageTypes } from '../../../records/item'
import type { Item0 } from '../../../records/item0'
import { common } from '../../core/common'
import { answerKind, fillBlank, isRight, shortNumber } from '../../play/blank'
import { playEffect } from '../../play/narration'
import { asksAnswer, choicesFor, getCorrectAno, matchesByClick } from './answers'
import type { Reader } from './types'
import { change, reading } from './reading'

/** The sound of a verdict on an element, '' for none. */
export const verdictSound = (element: Pick<Item0, 'Audiocf'>, right: boolean) =>
  Number(element.Audiocf) === 1 ? ((right ? reading.lesson?.Aufilenamec : reading.lesson?.Aufilenamef) ?? '') : ''

/** Judging: what is right, what it sounds like, and what it changes on the page. */
export function answering(reader: Reader) {
  const { state } = reader

  /** A right answer is found; the last one earns the page its star. */
  function setSMeffect(id: number) {
    if (!state.items0.some(({ ID }) => ID === id)) return
    state.items0 = state.items0.filter(({ ID }) => ID !== id)
    if (!state.items0.length && state.showstar === 0) reader.earnStar()
  }

  /** A wrong choice forfeits the star of a page that has none yet. */
  function forfeit() {
    if (!reading.getstars.includes(state.runItem!.ID)) state.showstar = 1
  }

  /** What reading an element means for its answer: whether it may be read on. */
  function judgeRead(element: Item0): 'read' | 'ask' | 'refused' {
    const inOrder = getCorrectAno(state.items0, state.runItem!, element)
    // Out of turn nothing is marked: its turn is still to come.
    if (inOrder || element.Correct !== 1) state.readedItem.add(element.ID)
    if (asksAnswer(element) && inOrder) return 'ask'
    if (!asksAnswer(element) && element.Correct > 1) return 'read'
    const right = !asksAnswer(element) && element.Correct === 1 && inOrder
    common.stay = 1
    playEffect(verdictSound(element, right))
    if (right) setSMeffect(element.ID)
    return asksAnswer(element) ? 'refused' : 'read'
  }

  /** Opens the keyboard that fits, and takes the answer. Some answers are given by the click itself. */
  async function answer(element: Item0, signal: AbortSignal) {
    const page = state.runItem!
    const loaded = page.itemvs!.find(({ ID }) => ID === element.ID)!
    const giveBack = reader.restore(loaded)
    if (matchesByClick(page, loaded)) {
      if (page.Type !== pageTypes.reading) reader.match(loaded, 'clicked')
      return
    }
    change(loaded, { Correct: 3 })
    const choices = choicesFor(page, loaded)
    const kind = choices.length ? 'choice' : answerKind(loaded.Content)
    const given = common.showAnswer ? loaded.Content : await reader.ask({ kind, choices }, signal)
    if (!given) {
      if (given === undefined) giveBack()
      else takeBack(loaded)
      if (!signal.aborted) reader.clickItem1()
      return
    }
    const right = isRight(kind, given, loaded.Content)
    change(loaded, { Title: fillBlank(loaded.Title, kind === 'number' ? shortNumber(given) : given), Correct: right ? 1 : 0 })
    reading.haveDraw = true
    playEffect(verdictSound(loaded, right))
    if (right) found(loaded)
  }

  function takeBack({ ID }: Item0) {
    reading.changed.delete(ID)
    state.readedItem.delete(ID)
  }

  function found(element: Item0) {
    const { Type } = state.runItem!
    playEffect(element.Aufilename0, common.volume)
    setSMeffect(element.ID)
    if (Type === pageTypes.free) reader.match(element, 'answered')
    if (Type === pageTypes.relation && !state.items0.length) reader.completePage()
  }

  return { setSMeffect, forfeit, judgeRead, answer }
}
