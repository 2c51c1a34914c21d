import { type ElementLayout, rangeOf, sides } from '../../records/boxes'
import type { Item } from '../../records/item'
import type { Field } from '../kit/fields'
import type { Face } from '../play/styles'

export const sideNames = { Left: '左', Top: '上', Width: '宽', Height: '高' }
const faceNames = ['显示', '效果'] as const

/** Returns the sliders for the box of a face. `step` is in percent of the page's width. */
export function boxFields(face: Face, box: ElementLayout, page: Item, step: number): Field<ElementLayout>[] {
  const slider = (title: string, field: keyof ElementLayout, [min, max]: [number, number]): Field<ElementLayout> => ({
    label: faceNames[face] + title,
    field,
    as: 'slider',
    // A slider clamps its value, which would move a box that stands beyond the limits.
    min: Math.min(min, Math.floor(box[field])),
    max: Math.max(max, box[field]),
    step,
  })
  return sides.map((side) => slider(sideNames[side], `${side}${face}`, rangeOf(side, face, box, page)))
}

export const angleField = (face: Face, step: number): Field<ElementLayout> => ({
  label: `${faceNames[face]}旋转角度`,
  field: `Angle${face}`,
  as: 'slider',
  min: -180,
  max: 180,
  step,
})
