import { dateYMDFormat, dateYMDHMSFormat } from '../core/dates'
import type { Field } from './fields'
import { sysOptions } from './sysOptions'

/** One column of a table. The list that makes a form's rows can make the columns too. */
export interface Column<R> extends Pick<Field<R>, 'label' | 'field' | 'as' | 'options' | 'sys' | 'width'> {
  /** the text of a cell, where it is not the value itself */
  text?(row: R): string
}

export function cellText<R>({ field, as, options, sys, text }: Column<R>, row: R): string {
  if (text) return text(row)
  const value = row[field]
  const choices = sys ? sysOptions(sys) : options
  if (choices) return choices.findLast((option) => option.value === value)?.Title ?? ''
  if (as === 'date') return dateYMDFormat(value as string)
  if (as === 'datetime') return dateYMDHMSFormat(value as string)
  return String(value ?? '')
}
