/*
 * Defines the search conditions and table columns of the item list, the latter varying with the
 * lesson's type.
 */
import type { Item, item } from '../../records/item'
import { isPageLesson, lessonTypes } from '../../records/lesson'
import { sysNodes } from '../../records/sys'
import type { Column } from '../kit/columns'
import type { Field } from '../kit/fields'
import { sysOptions } from '../kit/sysOptions'

/**
 * Adate exists for the search alone: it takes a date range, while the table shows the record's
 * Cdate.
 */
export type ItemFilter = typeof item & { Adate: unknown }

export const itemConditions: Field<ItemFilter>[] = [
  { label: 'ID', field: 'ID', as: 'digits' },
  { label: '标题', field: 'Title' },
  { label: '说明', field: 'Content' },
  { label: '日期', field: 'Adate', as: 'range' },
]

export function itemColumns(lessonType: number): Column<Item>[] {
  // Kept as an array so that it can be spread into the columns, or left out where the lesson has
  // no pages.
  const typeColumn: Column<Item>[] = [{ label: '类型', field: 'Type', width: 96, options: sysOptions(sysNodes.pageTypes) }]
  return [
    { label: 'ID', field: 'ID', width: 80 },
    { label: '标题', field: 'Title' },
    { label: lessonType === lessonTypes.fillIn ? '答案' : '说明', field: 'Content' },
    ...(isPageLesson(lessonType) ? typeColumn : []),
    { label: '顺序', field: 'Seq', width: 80 },
    { label: '日期', field: 'Cdate', as: 'datetime' },
  ]
}
