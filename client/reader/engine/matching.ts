import type { Item0 } from '../../../records/item0'
import { common } from '../../core/common'
import { showBlank } from '../../play/blank'
import { playEffect } from '../../play/narration'
import { verdictSound } from './answering'
import type { Reader } from './types'
import { change, live, reading } from './reading'

const same = (content: string) => content.replace(/ /, '').replace(/\n/, '')
const pictureFields = ['Pictype', 'Picfilename', 'Txtbgcolor', 'Txtbgcolor1', 'Picbgcolor'] as const
const pictureOf = (element: Item0) => Object.fromEntries(pictureFields.map((field) => [field, element[field]])) as Partial<Item0>

/**
 * Elements whose notes say the same belong together: answering one copies pictures or texts between them.
 * `Piclink` and `Txtlink` say how: 1 and 2 the response to the trigger, 3 and 4 the other way, 2 and 4 take the source
 * away; 1 to 4 on a click, 5 to 8 on a right answer.
 */
export function matching(reader: Reader) {
  const { state } = reader

  /** Puts an element, and those that answering it changed, back as they were loaded. Answers how to undo that. */
  function restore({ ID }: Item0) {
    const others = reading.responses.get(ID) ?? []
    const taken = [ID, ...others].map((id) => ({ id, fields: reading.changed.get(id), gone: reading.gone.delete(id) }))
    for (const { id } of taken) reading.changed.delete(id)
    reading.responses.delete(ID)
    return () => {
      reading.changed.delete(ID)
      reading.responses.set(ID, others)
      for (const { id, fields, gone } of taken) {
        if (fields) reading.changed.set(id, fields)
        if (gone) reading.gone.add(id)
      }
    }
  }

  function match(trigger: Item0, when: 'clicked' | 'answered') {
    const step = when === 'clicked' ? 0 : 4
    const active = (action: number) => action > step && action <= step + 4
    const pictures = active(trigger.Piclink)
    const texts = active(trigger.Txtlink)
    if (!pictures && !texts) return

    const now = live(trigger)
    const alike = (state.runItem!.itemvstatics ?? [])
      .map(live)
      .filter((element) => element.ID !== trigger.ID && element.Content && same(element.Content) === same(trigger.Content))
    const differences = (element: Item0) =>
      Number(pictures && element.Picfilename !== now.Picfilename) + Number(texts && element.Title !== now.Title)
    const response = alike.filter(differences).toSorted((a, b) => a.Seq - b.Seq)[0]
    if (!response) return
    if (alike.reduce((sum, element) => sum + differences(element), 0) === 1) reader.setSMeffect(trigger.ID)

    const copy = (action: number, fields: (element: Item0) => Partial<Item0>) => {
      const [from, to] = action - step <= 2 ? [response, now] : [now, response]
      change(to, fields(from))
      if (action % 2 === 0) reading.gone.add(from.ID)
    }
    if (pictures) copy(trigger.Piclink, pictureOf)
    // Only what is answered shows its blank without brackets.
    if (texts) copy(trigger.Txtlink, ({ Title }) => ({ Title: showBlank(Title) }))
    reading.responses.set(trigger.ID, [...(reading.responses.get(trigger.ID) ?? []), response.ID])
    praise(trigger, response)
  }

  /** The right sound, and a second later the response's own. */
  function praise(trigger: Item0, response: Item0) {
    const right = verdictSound(trigger, true)
    playEffect(right)
    reader.later(right ? 1 : 0, () => playEffect(response.Aufilename0, common.volume, common.voicespeed))
  }

  return { restore, match }
}
