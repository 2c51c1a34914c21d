import type { Item0 } from '../../../records/item0'
import { bySeq } from '../../../records/order'
import { pick } from '../../../records/record'
import { common } from '../../core/common'
import { withoutBrackets } from '../../play/blank'
import { playEffect } from '../../play/narration'
import { partnersOf } from '../../play/pageKinds'
import { useTask, wait } from '../../play/task'
import { changeElement, reading, verdictSound, withChanges } from './reading'
import type { ReaderState } from './state'

export const pictureFields = ['Pictype', 'Picfilename', 'Txtbgcolor', 'Txtbgcolor1', 'Picbgcolor'] as const
const pictureOf = (element: Item0) => pick(element, pictureFields)

/**
 * Elements with the same `Content` are partners: answering one (the trigger) copies pictures or texts between it and
 * another (the response). `Piclink` and `Txtlink` say how. 1 and 2 copy to the trigger, 3 and 4 to the response; 2 and 4
 * also remove the source. 1 to 4 act on a click; 5 to 8 do the same on a right answer.
 */
export function useMatching(state: ReaderState, setSMeffect: (id: number) => void) {
  const delayedSound = useTask()

  /** Resets an element, and those that its answer changed, to how they were loaded. Returns a function that undoes this. */
  function restore({ ID }: Pick<Item0, 'ID'>) {
    const others = reading.responses.get(ID) ?? []
    const previous = [ID, ...others].map((id) => ({ id, fields: reading.changed.get(id), gone: reading.gone.delete(id) }))
    const wasFilled = reading.filled.delete(ID)
    for (const { id } of previous) reading.changed.delete(id)
    reading.responses.delete(ID)
    return () => {
      reading.changed.delete(ID)
      if (others.length) reading.responses.set(ID, others)
      if (wasFilled) reading.filled.add(ID)
      for (const { id, fields, gone } of previous) {
        if (fields) reading.changed.set(id, fields)
        if (gone) reading.gone.add(id)
      }
    }
  }

  /** Each match takes the next partner that still differs. With the last one the trigger is found. */
  function match(trigger: Item0, when: 'clicked' | 'answered') {
    const offset = when === 'clicked' ? 0 : 4
    const applies = (action: number) => action > offset && action <= offset + 4
    const pictures = applies(trigger.Piclink)
    const texts = applies(trigger.Txtlink)
    if (!pictures && !texts) return

    const current = withChanges(trigger)
    // Static elements show the brackets of a blank, so the copy has them removed.
    const title = ({ Title }: Item0) => withoutBrackets(Title)
    const open = partnersOf(state.runItem!, trigger)
      .map(withChanges)
      .filter(({ ID }) => !reading.gone.has(ID))
      .filter(
        (element) => (pictures && element.Picfilename !== current.Picfilename) || (texts && title(element) !== title(current)),
      )
    const response = open.toSorted(bySeq)[0]
    if (response) {
      const copy = (action: number, fields: (element: Item0) => Partial<Item0>) => {
        const [from, to] = action - offset <= 2 ? [response, current] : [current, response]
        changeElement(to, fields(from))
        if (action % 2 === 0) reading.gone.add(from.ID)
      }
      if (pictures) copy(trigger.Piclink, pictureOf)
      if (texts) copy(trigger.Txtlink, (element) => ({ Title: title(element) }))
      reading.responses.set(trigger.ID, [...(reading.responses.get(trigger.ID) ?? []), response.ID])
      playMatchSounds(trigger, response)
    }
    // One that has gone can't be tapped again, and one that equals all its partners has nothing to match.
    if (open.length <= 1 || reading.gone.has(trigger.ID)) setSMeffect(trigger.ID)
  }

  /** Plays the sound of a right answer, and a second later that of the response. */
  function playMatchSounds(trigger: Item0, response: Item0) {
    const right = verdictSound(trigger, true)
    playEffect(right)
    delayedSound.begin(async (signal) => {
      await wait(right ? 1 : 0, signal)
      playEffect(response.Aufilename0, common.volume)
    })
  }

  return { restore, match, cancelPending: delayedSound.stop }
}
export type Matching = ReturnType<typeof useMatching>
