import type { Item0 } from '../../records/item0'
import { pageTypes } from '../../records/item'
import { answerKind, fillBlank, isRight, shortNumber } from '../play/blank'
import { playEffect } from '../play/narration'
import { common } from '../core/common'
import { asksAnswer, choicesFor, getCorrectAno } from './answers'
import { matching } from './matching'
import type { Reader } from './parts'
import { change, live, reading } from './reading'

/** Judging: what is right, what it sounds like, and what it changes on the page. */
export function answering(reader: Reader) {
  const { state } = reader

  const sound = (element: Pick<Item0, 'Audiocf'>, right: boolean) =>
    Number(element.Audiocf) === 1 ? ((right ? reading.lesson?.Aufilenamec : reading.lesson?.Aufilenamef) ?? '') : ''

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
    state.readedItem.add(element.ID)
    const inOrder = getCorrectAno(state.items0, state.runItem!, element)
    if (asksAnswer(element)) {
      if (!inOrder) {
        reader.stopPlaying()
        playEffect(sound(element, false))
        return 'refused'
      }
      return 'ask'
    }
    if (element.Correct !== 0 && element.Correct !== 1) return 'read'
    const right = element.Correct === 1 && inOrder
    reader.stopPlaying()
    playEffect(sound(element, right))
    if (right) setSMeffect(element.ID)
    return 'read'
  }

  /** Opens the keyboard that fits, and takes the answer. */
  async function answer(element: Item0, signal: AbortSignal) {
    const page = state.runItem!
    const before = live(element)
    const { restore, match } = matching(reader)
    const loaded = restore(element)
    change(element, { Correct: 3 })
    const choices = choicesFor(page, element)
    const kind = choices.length ? 'choice' : answerKind(element.Content)
    const given = common.showAnswer ? { value: element.Content } : await reader.ask({ kind, choices })
    if (signal.aborted) return
    if (given === 'closed') {
      change(element, { Title: before.Title, Correct: before.Correct === 3 ? 2 : before.Correct })
      return reader.clickItem1()
    }
    if (given.value === '') {
      state.readedItem.delete(element.ID)
      change(element, { Title: loaded.Title, Correct: 2 })
      return reader.clickItem1()
    }
    const right = isRight(kind, given.value, element.Content)
    const shown = kind === 'number' ? shortNumber(given.value) : given.value
    change(element, { Title: fillBlank(loaded.Title, shown), Correct: right ? 1 : 0 })
    reading.haveDraw = true
    playEffect(sound(element, right))
    if (right) {
      playEffect(element.Aufilename0, common.volume)
      setSMeffect(element.ID)
      if (page.Type === pageTypes.free) match(element, 'answered')
      if (page.Type === pageTypes.relation && !state.items0.length) reader.completePage()
    }
  }

  return { sound, setSMeffect, forfeit, judgeRead, answer }
}
