import type { Log } from '../../records/log'
import type { Field } from '../kit/fields'

const offlineOptions = [
  { Title: '在线', value: 0 },
  { Title: '离线', value: 1 },
]

const lessonFields: Field<Log>[] = [
  { label: '课程名称', field: 'Ltitle' },
  { label: '离线', field: 'Offline', as: 'select', options: offlineOptions, clearable: true, placeholder: '选择离线', width: 80 },
]

/** Returns the fields of a log before its date, as columns, conditions or form rows. `played` adds those of the lesson log. */
export const logFields = (played = false): Field<Log>[] => [
  { label: 'ID', field: 'ID', as: 'digits' },
  { label: 'IP', field: 'Ip', width: 110 },
  { label: 'URL', field: 'Url' },
  { label: '课程ID', field: 'Lid', as: 'digits' },
  ...(played ? lessonFields : []),
  { label: '用户ID', field: 'Userid', as: 'digits' },
  { label: '用户名', field: 'Username' },
  { label: '姓名', field: 'Realname' },
]
