/*
 * Holds the choices and search conditions for lists of voices as plain data. `conditions` is the
 * full set, and the short bar at the end is derived from it by field name, so a bar entry takes
 * over the input type, options and `when` and changes only its label.
 */
import { type Timbre, timbreStates } from '../../../records/speech'
import { isAdministrator } from '../../core/common'
import type { Field } from '../../kit/fields'

export const pageSizes = [10, 20, 50, 100, 500, 1000, 5000, 10000]

export const validOptions = [
  { Title: '有效', value: 1 },
  { Title: '无效', value: 0 },
]
export const statusOptions = [
  { Title: '未训练', value: timbreStates.untrained },
  { Title: '已训练', value: timbreStates.trained },
]

export type Conditions = Timbre & { Adatec: unknown; Adatep: unknown }

export const conditions: Field<Conditions>[] = [
  { label: 'ID', field: 'ID', as: 'digits' },
  { label: '标题', field: 'Title' },
  { label: '创建者ID', field: 'Cid', as: 'digits', when: isAdministrator },
  { label: '用户ID', field: 'Userid', as: 'digits', when: isAdministrator },
  { label: '复刻ID', field: 'Speakerid' },
  { label: '语音ID', field: 'Audioid', as: 'digits' },
  { label: '有效', field: 'Valid', as: 'select', options: validOptions, clearable: true },
  { label: '状态', field: 'Status', as: 'select', options: statusOptions, clearable: true },
  { label: '顺序', field: 'Seq', as: 'digits' },
  { label: '说明', field: 'Content' },
  { label: '创建日期', field: 'Adatec', as: 'range', when: isAdministrator },
  { label: '付款日期', field: 'Adatep', as: 'range' },
]

const barLabels = {
  ID: 'ID',
  Title: '标题',
  Cid: 'Cid',
  Speakerid: '复刻ID',
  Content: '说明',
  Valid: '选择有效',
  Status: '选择状态',
}
/**
 * The order is that of `barLabels`, not of `conditions`. Merging into a new object leaves the
 * shared entry alone: `Valid` reads 选择有效 here and still 有效 there. A key that `conditions` lacks
 * would give an entry with nothing but a label.
 */
export const searchBar = Object.entries(barLabels).map(([name, label]) =>
  Object.assign(
    {},
    conditions.find(({ field }) => field === name)!,
    { label },
  ),
)
