import { type Quota, type Quotas, quotas } from '../../records/user'
import type { Field } from '../kit/fields'

export const quotaLabels = {
  Aipic: '绘画额度',
  Aitoken: '智能解答额度',
  Yyhc: '语音合成额度',
  Yysb: '语音识别额度',
  Ocr: '文字识别额度',
}

/** Generated text is handed over in lots of this many characters. */
const aitokenStep = 10_000

/** Returns a slider for each quota, from 0 to its ceiling: `quotaFields((quota) => student[quota] + author[quota])`. */
export const quotaFields = <F extends Quotas>(ceiling: (quota: Quota) => number): Field<F>[] =>
  quotas.map((quota) => ({
    label: quotaLabels[quota],
    field: quota,
    as: 'slider',
    max: ceiling(quota),
    step: quota === 'Aitoken' ? aitokenStep : 1,
  }))

/** Returns the quotas that were changed in a form. Sending the others would restore what has been spent since it opened. */
export const changedQuotas = (form: Quotas, opened: Quotas) => quotas.filter((quota) => Number(form[quota]) !== opened[quota])
