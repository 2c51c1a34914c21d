import { markField } from './markField'
import { notifyError, notifyWarning } from './messages'

/** What is wrong with a form: the field, and the message for the user. */
export type Invalid<F = Record<string, unknown>> = readonly [field: keyof F & string, message: string]

/** Refuses a form: shows the message and marks the field. `if (!form.Title) return notifyInvalid('Title', '请填写内容！')` */
export function notifyInvalid(field: string, message: string) {
  notifyError(message)
  markField(field, message)
}

/** Like `notifyInvalid`, with a warning: what was typed is well formed, but leads to nothing. */
export function warnInvalid(field: string, message: string) {
  notifyWarning(message)
  markField(field, message)
}
