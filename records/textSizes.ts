import { boxFieldNames, type ElementLayout, enlarge, isInPlace, pageHeightOf } from './boxes'
import type { Item } from './item'
import { hasText, type Item0, uses } from './item0'
import { groundOf, lacksPlace } from './pageChange'
import { pick } from './record'

/** What a change of font sizes may change in the elements of a page. */
const fields = [...boxFieldNames, 'Fsize0', 'Fsize1'] as const
type Sized = Pick<Item0, 'ID' | 'Title' | 'Txtpic' | 'Static' | 'Textalign' | 'Ownlayout'> & ElementLayout
type Sizes = Partial<Pick<Item0, 'Fsize0' | 'Fsize1'>>

const valuesOf = (element: ElementLayout) => fields.map((field) => element[field])

/** Returns the layout that an element had before the font sizes of its page were changed, and the one that it got by that. */
function keptLayouts({ Ownlayout }: Sized): { own: ElementLayout; sized: ElementLayout } | undefined {
  const values = Ownlayout.split(',').map(Number)
  if (values.length !== 2 * fields.length) return undefined
  const layoutFrom = (start: number) =>
    Object.fromEntries(fields.map((field, i) => [field, values[start + i]])) as unknown as ElementLayout
  return { own: layoutFrom(0), sized: layoutFrom(fields.length) }
}

/**
 * Returns an element as its author laid it out, before the font sizes of its page were changed. What he has moved or made larger
 * since is as he left it.
 */
export function asLaidOut<E extends Sized>(element: E): E {
  const kept = keptLayouts(element)
  if (!kept) return element
  const { own, sized } = kept
  const isAsSized = (field: keyof ElementLayout) => element[field] === sized[field]
  const before = { ...element, ...pick(own, fields.filter(isAsSized)) }
  for (const face of [0, 1] as const) {
    const [left, width] = [`Left${face}`, `Width${face}`] as const
    if (!isAsSized(width)) before[left] = element[left]
    // What was moved is the middle of a centred text, or the right edge of one that stands right.
    else if (!isAsSized(left)) before[left] = Math.round(100 * (own[left] + element[left] - sized[left])) / 100
  }
  return before
}

function resize<E extends Sized>(element: E, sizes: Sizes): E {
  const own = asLaidOut(element)
  const staysInPlace = sizes.Fsize1 === undefined && isInPlace(own) && isInPlace(element)
  const after = { ...own, ...pick(element, ['Fsize0', 'Fsize1']), ...sizes }
  // An effect face that was enlarged with the display face is so too after one of them was moved.
  const kept = keptLayouts(element)
  if (kept && isInPlace(kept.own) && isInPlace(kept.sized) && after.Fsize1 === kept.sized.Fsize1) after.Fsize1 = after.Fsize0
  if (hasText(element.Txtpic) && element.Static !== uses.hand) Object.assign(after, enlarge(after, own))
  return staysInPlace ? withEffectInPlace(after) : after
}
const withEffectInPlace = <E extends ElementLayout>(element: E): E => {
  const { Left0: Left1, Top0: Top1, Width0: Width1, Height0: Height1, Fsize0: Fsize1 } = element
  return { ...element, Left1, Top1, Width1, Height1, Fsize1 }
}

/**
 * Returns the changes to a page's elements when some of its texts get other font sizes: every text has the room that it needs, and
 * what it would cover moves down. It follows from how the author laid the page out, so a change that is taken back leaves no trace.
 */
function resizeTexts<E extends Sized>(
  elements: readonly E[],
  sizesOf: (element: E) => Sizes,
  pageHeight: number,
): Map<E, Partial<Item0>> {
  const bottomOf = ({ Top0, Height0 }: ElementLayout) => Top0 + Height0
  const pairs = elements
    .map((element) => ({ element, own: asLaidOut(element), after: resize(element, sizesOf(element)) }))
    .toSorted((a, b) => a.own.Top0 - b.own.Top0)
  // A box of half the page's height counts as background, and rewards have their corners.
  const standing = pairs.filter(
    ({ own }) => own.Height0 < pageHeight / 2 && own.Static !== uses.star && own.Static !== uses.medal,
  )
  for (const [i, lower] of standing.entries()) {
    const above = standing
      .slice(0, i)
      .filter(
        ({ own, after }) =>
          own.Top0 + own.Height0 / 2 < lower.own.Top0 &&
          after.Left0 < lower.after.Left0 + lower.after.Width0 &&
          lower.after.Left0 < after.Left0 + after.Width0,
      )
    // Boxes that overlapped a little before still may.
    const needed = above.map(({ own, after }) => bottomOf(after) - Math.max(0, bottomOf(own) - lower.own.Top0))
    const lowest = Math.max(lower.own.Top0, pageHeight - lower.after.Height0)
    const Top0 = Math.round(100 * Math.min(lowest, Math.max(lower.own.Top0, ...needed))) / 100
    if (Top0 <= lower.own.Top0) continue
    const isWhole = isInPlace(lower.after)
    lower.after = { ...lower.after, Top0 }
    if (isWhole) lower.after = withEffectInPlace(lower.after)
  }
  const changed = pairs.filter(({ element, after }) => valuesOf(element).join() !== valuesOf(after).join())
  return new Map(
    changed.map(({ element, own, after }) => {
      const isOwn = valuesOf(own).join() === valuesOf(after).join()
      const Ownlayout = isOwn ? '' : [...valuesOf(own), ...valuesOf(after)].join()
      return [element, { ...pick(after, fields), Ownlayout }]
    }),
  )
}

/**
 * Returns the changes to a page's elements when those that are meant get another style. Where it has font sizes but no boxes, the
 * texts get the room that they need.
 */
export function makeRoom<E extends Sized>(
  lessonType: number,
  page: Pick<Item, 'Type' | 'Bgheight' | 'Bgfixed'>,
  elements: readonly E[],
  isMeant: (element: E) => boolean,
  style: Partial<ElementLayout>,
): Map<E, Partial<Item0>> {
  const sizes = Object.fromEntries(
    (['Fsize0', 'Fsize1'] as const).flatMap((size) => (size in style ? [[size, style[size]]] : [])),
  )
  const isLaidOut = boxFieldNames.some((field) => field in style)
  if (isLaidOut || !Object.keys(sizes).length) return new Map()
  // While a page is tried as a grid, its elements keep the places that they will have again.
  const positioned = elements.filter((element) => groundOf(lessonType, page).placed || !lacksPlace(element))
  return resizeTexts(positioned, (element) => (isMeant(element) ? sizes : {}), pageHeightOf(page))
}
