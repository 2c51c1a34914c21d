import { answerKindOn, isReadingPage } from '../../records/item'
import { type AnswerKind, answerKinds, type Item0, uses } from '../../records/item0'
import { lessonTypes } from '../../records/lesson'
import type { Column } from '../kit/columns'
import { useTitles } from './rows'

const answerKindTitles: Record<AnswerKind, string> = {
  [answerKinds.readAloud]: '题目',
  [answerKinds.right]: '正确',
  [answerKinds.wrong]: '错误',
  [answerKinds.pauseOn]: '未知',
  [answerKinds.pauseOff]: '未知',
}
/** What the child answers or writes is told apart by how it counts. */
const formatCorrect = (pageType: number) => (element: Pick<Item0, 'Static' | 'Correct'>) =>
  element.Static === uses.dynamic || element.Static === uses.hand
    ? (answerKindTitles[answerKindOn(pageType, element) as AnswerKind] ?? '未知')
    : useTitles[element.Static]

export function elementColumns(lessonType: number, pageType: number): Column<Item0>[] {
  const isReading = lessonType === lessonTypes.combined && isReadingPage(pageType)
  const kindColumn: Column<Item0> = { label: '类型', field: 'Correct', width: 88, text: formatCorrect(pageType) }
  return [
    { label: 'ID', field: 'ID', width: 80 },
    { label: isReading ? '题目' : '答案', field: 'Title' },
    { label: '说明', field: 'Content' },
    ...(isReading ? [] : [kindColumn]),
    { label: '顺序', field: 'Seq', width: 80 },
    { label: '日期', field: 'Cdate', as: 'datetime' },
  ]
}
