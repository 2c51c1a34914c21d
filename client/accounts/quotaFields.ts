import type { Field } from '../kit/fields'

const labels = { Aipic: '绘画额度', Aitoken: '智能解答额度', Yyhc: '语音合成额度', Yysb: '语音识别额度', Ocr: '文字识别额度' }
type Quota = keyof typeof labels
/** Whatever holds the five quotas, such as a user or a department. */
export type Quotas = Record<Quota, number>

/** Generated text is handed over in lots of this many characters. */
const aitokenStep = 10_000

/** Returns a slider for each quota, from 0 to its ceiling: `quotaFields((quota) => student[quota] + author[quota])`. */
export const quotaFields = <F extends Quotas>(ceiling: (quota: Quota) => number): Field<F>[] =>
  (Object.keys(labels) as Quota[]).map((quota) => ({
    label: labels[quota],
    field: quota,
    as: 'slider',
    max: ceiling(quota),
    step: quota === 'Aitoken' ? aitokenStep : 1,
  }))
