import type { Lesson, lesson } from '../../records/lesson'
import { sysNodes } from '../../records/sys'
import { isAdministrator } from '../core/common'
import type { Column } from '../kit/columns'
import type { Field } from '../kit/fields'
import { sysOptions } from '../kit/sysOptions'

/** The server searches by every column of its table. */
export type LessonFilter = typeof lesson & { Adate: unknown }

/** Returns the search fields. A list of one author's lessons needs no field for the author. */
export const filterFields = (ownOnly: boolean): Field<LessonFilter>[] => [
  { label: '标题', field: 'Title' },
  { label: 'ID', field: 'ID', as: 'digits' },
  { label: '作者ID', field: 'Cid', as: 'digits', when: () => !ownOnly },
  {
    label: '费用',
    field: 'Feeid',
    as: 'select',
    sys: sysNodes.feeKinds,
    clearable: true,
    when: isAdministrator,
  },
  { label: '说明', field: 'Content' },
  { label: '日期', field: 'Adate', as: 'range' },
]

export function lessonColumns(ownOnly: boolean): Column<Lesson>[] {
  const authors: Column<Lesson>[] = [
    { label: '作者', field: 'Realname', width: 80 },
    { label: '作者ID', field: 'Cid', width: 84 },
  ]
  const fees: Column<Lesson>[] = [{ label: '收费', field: 'Feeid', width: 72, options: sysOptions(sysNodes.feeKinds) }]
  return [
    { label: 'ID', field: 'ID', width: 80 },
    { label: '标题', field: 'Title' },
    ...(ownOnly ? [] : authors),
    ...(isAdministrator() ? fees : []),
    { label: '类型', field: 'Type', width: 88, options: sysOptions(sysNodes.lessonTypes) },
    { label: '日期', field: 'Cdate', as: 'datetime' },
    { label: '目录', field: 'Classifytitle' },
    { label: '顺序', field: 'Seq', width: 72 },
  ]
}
