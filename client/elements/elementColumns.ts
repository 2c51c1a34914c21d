import { pageTypes } from '../../records/item'
import { answerKinds, type Item0, uses } from '../../records/item0'
import { lessonTypes } from '../../records/lesson'
import type { Column } from '../kit/columns'

const answerKindLabels = { [answerKinds.readAloud]: '题目', [answerKinds.right]: '正确', [answerKinds.wrong]: '错误' } as Record<
  number,
  string
>
const useLabels = { [uses.static]: '静态', [uses.star]: '星', [uses.medal]: '章' } as Record<number, string>
const formatCorrect = ({ Static, Correct }: Pick<Item0, 'Static' | 'Correct'>) =>
  useLabels[Static] ?? answerKindLabels[Correct] ?? '未知'

export function elementColumns(lessonType: number, pageType: number): Column<Item0>[] {
  const isReading = lessonType === lessonTypes.combined && pageType === pageTypes.reading
  const kindColumn: Column<Item0> = { label: '类型', field: 'Correct', width: 88, text: formatCorrect }
  return [
    { label: 'ID', field: 'ID', width: 80 },
    { label: isReading ? '题目' : '答案', field: 'Title' },
    { label: '说明', field: 'Content' },
    ...(isReading ? [] : [kindColumn]),
    { label: '顺序', field: 'Seq', width: 80 },
    { label: '日期', field: 'Cdate', width: 184, as: 'datetime' },
  ]
}
