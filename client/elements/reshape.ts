import { boxFieldNames, enlarge, growToFit } from '../../records/boxes'
import { displays, item0, untitledArea, uses } from '../../records/item0'
import { type Placed, placeEffect, placeNew } from '../../records/placement'
import { pick } from '../../records/record'
import { changedFields } from '../kit/changes'
import { type ElementContext, isPositioned, showsText } from './context'
import type { ElementForm } from './form'

/** How an element's form came to its boxes. */
export interface Shape {
  form: ElementForm
  /**
   * The form as it was when the author last chose its boxes, or when it was opened. Everything else is fitted from here, so that
   * what he only tries, such as a larger font, leaves no trace.
   */
  chosen: ElementForm
  /** false while a new element still finds its place by itself */
  isPlaced: boolean
}

/** What an element must find its place in. */
export interface Surroundings {
  context: ElementContext
  /** the elements that it must not cover */
  others: readonly Placed[]
  pageHeight: number
}

const rewardTitles: Record<number, string> = { [uses.star]: '★', [uses.medal]: '奖' }
/** What is seen of a writing area is its box, so its title needs no thought. */
const defaultTitles: Record<number, string> = { ...rewardTitles, [uses.hand]: untitledArea }
export const isReward = ({ Static }: Pick<ElementForm, 'Static'>) => Static in rewardTitles

/** Gives a new star, medal or writing area a title, and a star its colour, unless the author has written one. */
function withDefaultTitle(before: ElementForm, after: ElementForm): ElementForm {
  const Title = defaultTitles[after.Static] ?? ''
  const isWritten = after.Title && after.Title !== defaultTitles[before.Static]
  if (after.ID0 || after.Static === before.Static || isWritten || Title === after.Title) return after
  return isReward(after)
    ? { ...after, Title, Fcolor0: '#F2A900', Txtpic: displays.text }
    : { ...after, Title, Fcolor0: item0.Fcolor0 }
}

/** The boxes of an element are placed together with the effect face's font size. */
const placedFields = [...boxFieldNames, 'Fsize1'] as const

/** Returns an element in a free place, with the sizes of `start`. */
function place(element: ElementForm, start: Pick<ElementForm, (typeof placedFields)[number]>, around: Surroundings): ElementForm {
  const placed = placeNew({ ...element, ...pick(start, placedFields) }, around.others, around.pageHeight)
  return { ...element, ...pick(placed, placedFields) }
}
/** The size of a picture doesn't suit a text, nor the reverse, so an element that changes from one to the other starts anew. */
const defaultBoxes = ({ Top0 }: ElementForm) => ({ ...item0, Top0 })

/** An element that begins to be read gets a place for its effect face. */
const beginsToBeRead = ({ reading }: ElementContext, chosen: ElementForm, { ID0, Static }: ElementForm) =>
  ID0 > 0 && reading && Static === uses.dynamic && chosen.Static !== uses.dynamic

/** Returns an element in the boxes that the author has chosen, enlarged where what it shows now needs more room. */
function fit(element: ElementForm, chosen: ElementForm, around: Surroundings): ElementForm {
  const { ID0, Title, Txtpic, Pictype, Fsize0, Fsize1 } = element
  const becomesText = chosen.Txtpic === displays.picture && Txtpic === displays.text
  // A picture that was never uploaded is placed like a new text.
  if (ID0 && becomesText && !Pictype) return place(element, defaultBoxes(chosen), around)
  const hasNewText = !ID0 && Txtpic === displays.text && Title !== chosen.Title
  const isEnlarged = showsText(around.context, element) && (Fsize0 > chosen.Fsize0 || Fsize1 > chosen.Fsize1)
  const room = becomesText || hasNewText ? growToFit(Title, element) : isEnlarged ? enlarge(element, chosen) : {}
  const fitted = { ...element, ...room }
  if (!beginsToBeRead(around.context, chosen, element)) return fitted
  return { ...fitted, ...placeEffect(fitted, around.others, around.pageHeight) }
}

/**
 * Returns the form of an element after a change, with boxes that suit what it shows: a new one stands clear of the others, and
 * once the author has placed it, its boxes only make room for its text. The result depends on what he has chosen and on what the
 * form says now, not on what it said in between.
 */
export function reshape(before: Shape, typed: ElementForm, around: Surroundings): Shape {
  const { context } = around
  const after = withDefaultTitle(before.form, typed)
  const isMoved = changedFields(after, before.form, boxFieldNames).length > 0
  // The effect face's font size is placed too, until the author changes it.
  const hadPlacedSize = !before.isPlaced || beginsToBeRead(context, before.chosen, before.form)
  const isSized = hadPlacedSize && after.Fsize1 !== before.form.Fsize1

  const chosen = isMoved ? after : isSized ? before.form : before.chosen
  const isPlaced = before.isPlaced || isMoved || isSized
  const boxed = { ...after, ...pick(chosen, hadPlacedSize && !isSized ? placedFields : boxFieldNames) }
  if (!isPositioned(context, after)) return { form: boxed, chosen, isPlaced }
  const form = isPlaced
    ? fit(boxed, chosen, around)
    : place(boxed, after.Txtpic === chosen.Txtpic ? chosen : defaultBoxes(chosen), around)
  return { form, chosen, isPlaced }
}
