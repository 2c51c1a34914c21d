import type { Cartoon } from '../../records/cartoon'
import { sysNodes } from '../../records/sys'
import { isAdministrator } from '../core/common'
import type { Field } from '../kit/fields'

const offlineOptions = [
  { Title: '在线', value: 0 },
  { Title: '离线', value: 1 },
]

/** The two properties that only administrators see, for forms, search conditions and columns. */
export const feeField = { label: '费用', field: 'Feeid', sys: sysNodes.feeKinds, when: isAdministrator } satisfies Field<Cartoon>
export const offlineField = {
  label: '离线',
  field: 'Offline',
  options: offlineOptions,
  when: isAdministrator,
} satisfies Field<Cartoon>
