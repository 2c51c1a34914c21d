import { sysNodes } from '../../records/sys'
import type { Field } from '../kit/fields'
import { fieldBuilders } from '../kit/fieldBuilders'
import { type Use, uses } from '../../records/item0'
import type { ElementForm } from './form'

/** Shorthands for the form rows of the element dialog. */
export type Row = Field<ElementForm>
export type When = (element: ElementForm) => boolean
type Name = Row['field']

export const { both, slider, colour, anyColour, choice } = fieldBuilders<ElementForm>()

/** The titles of the uses, in the order in which the dialog offers them. */
export const useTitles: Record<Use, string> = {
  [uses.dynamic]: '动态',
  [uses.static]: '静态',
  [uses.star]: '星',
  [uses.medal]: '章',
  [uses.hand]: '手写',
}

export const hasUse =
  (...uses: Use[]): When =>
  ({ Static }) =>
    uses.includes(Static)

export const lineStyle = (label: string, field: Name, when?: When): Row => ({
  label,
  field,
  as: 'select',
  sys: sysNodes.lineStyles,
  when,
  placeholder: label.includes('下划线') ? '选择下划线类型' : '选择边框类型',
})

export const border = (kind: 'Txtb' | 'Picb', when?: When): Row[] => {
  const hasBorder = both(when ?? true, (element) => Number(element[`${kind}width`]) > 0)
  return [
    slider('边框宽度', `${kind}width`, 0, 30, 1, when),
    lineStyle('边框类型', `${kind}style`, hasBorder),
    anyColour('边框颜色', `${kind}color`, hasBorder),
  ]
}
