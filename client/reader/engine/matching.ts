import type { Item } from '../../../records/item'
import type { Item0 } from '../../../records/item0'
import { bySeq } from '../../../records/order'
import { pick } from '../../../records/record'
import { withoutBrackets } from '../../play/blank'
import { partnersOf } from '../../play/pageKinds'
import type { Answers, Changes } from './answers'

/*
 * Elements with the same `Content` are partners: answering one (the trigger) copies pictures or texts between it and
 * another (the response). `Piclink` and `Txtlink` say how. 1 and 2 copy to the trigger, 3 and 4 to the response; 2 and 4
 * also remove the source. 1 to 4 act on a click; 5 to 8 do the same when a blank was filled in rightly.
 */

const pictureOf = (element: Item0) => pick(element, ['Pictype', 'Picfilename', 'Txtbgcolor', 'Txtbgcolor1', 'Picbgcolor'])
// Static elements show the brackets of a blank, so the copy has them removed.
const textOf = ({ Title }: Item0) => ({ Title: withoutBrackets(Title) })

/** Returns the actions from 1 to 4 of a trigger, each with what it copies. */
const actionsOf = ({ Piclink, Txtlink }: Item0, isFilled: boolean) =>
  [
    { action: Piclink - (isFilled ? 4 : 0), fields: pictureOf, of: ({ Picfilename }: Item0) => Picfilename },
    { action: Txtlink - (isFilled ? 4 : 0), fields: textOf, of: (element: Item0) => textOf(element).Title },
  ].filter(({ action }) => action >= 1 && action <= 4)

/** Returns what a match copies and removes, with the IDs of the elements that it changes. */
export const copiesOf = (trigger: Item0, response: Item0, isFilled: boolean) =>
  actionsOf(trigger, isFilled).flatMap(({ action, fields }): [number, Changes][] => {
    const [from, to] = action <= 2 ? [response, trigger] : [trigger, response]
    return [[to.ID, fields(from)], ...(action % 2 ? [] : [[from.ID, { isGone: true }] as [number, Changes]])]
  })

/**
 * Matches a trigger with the next partner that still differs from it. With the last one it is found. Partners that it was matched
 * with before, among `given`, may differ again since it took another's text, and would never let it end.
 */
export function match(
  page: Item,
  changes: ReadonlyMap<number, Changes>,
  trigger: Item0,
  isFilled: boolean,
  given: Answers = [],
): { verdict: 'right' | 'partly'; partner?: number } {
  const actions = actionsOf(trigger, isFilled)
  const open = partnersOf(page, trigger)
    .filter(({ ID }) => !given.some(({ id, partner }) => id === trigger.ID && partner === ID))
    .map((partner): Item0 & Changes => ({ ...partner, ...changes.get(partner.ID) }))
    .filter((partner) => !partner.isGone && actions.some(({ of }) => of(partner) !== of(trigger)))
  // A trigger that goes can't be tapped again.
  const isLast = open.length <= 1 || actions.some(({ action }) => action === 4)
  return { verdict: isLast ? 'right' : 'partly', partner: open.toSorted(bySeq)[0]?.ID }
}
