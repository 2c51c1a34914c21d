import { pageTypes } from '../../records/item'
import { type Item0, uses } from '../../records/item0'
import { lessonTypes } from '../../records/lesson'
import type { Column } from '../kit/columns'

const kinds = { 2: '题目', 1: '正确', 0: '错误' } as Record<number, string>
const others = { [uses.static]: '静态', [uses.star]: '星', [uses.medal]: '章' } as Record<number, string>
const formatCorrect = ({ Static, Correct }: Pick<Item0, 'Static' | 'Correct'>) => others[Static] ?? kinds[Correct] ?? '未知'

export function elementColumns(lessonType: number, pageType: number): Column<Item0>[] {
  const isReading = lessonType === lessonTypes.combined && pageType === pageTypes.reading
  const kind: Column<Item0> = { label: '类型', field: 'Correct', width: 88, text: formatCorrect }
  return [
    { label: 'ID', field: 'ID', width: 80 },
    { label: isReading ? '题目' : '答案', field: 'Title' },
    { label: '说明', field: 'Content' },
    ...(isReading ? [] : [kind]),
    { label: '顺序', field: 'Seq', width: 80 },
    { label: '日期', field: 'Cdate', width: 184, as: 'datetime' },
  ]
}
