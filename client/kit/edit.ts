import { proxyRefs, reactive, ref } from 'vue'
import type { Body, ServerReply } from '../../records/record'
import { changedBody } from './changes'
import type { Field } from './fields'
import { type Invalid, notifyInvalid } from './invalid'
import type { Row } from './list'
import { notifyError, notifyResult, sendChanges } from './messages'
import { useQuestion } from './question'

export interface EditOptions<R extends Row> {
  /** a new record */
  blank: R
  /** what the form shows, and what is sent */
  fields: readonly Field<R>[]
  /** validates the form: returns `[field, message]`, a message that concerns no one field, or nothing if it can be saved */
  missing?(form: R, isNew: boolean): Invalid<R> | string | false | undefined
  insert(body: Body<R>): Promise<ServerReply>
  update(body: Body<R>, id0: number): Promise<ServerReply>
}

/**
 * The state of an edit dialog. `open(row)` edits a row; `open()` creates one, with initial values if given: `open({ Pid: 3
 * })`. A refused save leaves the form as it was typed.
 */
export function useEdit<R extends Row>({ blank, fields, missing, insert, update }: EditOptions<R>) {
  const question = useQuestion(() => changedBody(form, opened, sentFields), save)
  const form = reactive({ ...blank }) as R
  /** the record edited, 0 for a new one; its ID in the form may be changed */
  const ID0 = ref(0)
  let opened = { ...form }
  let sentFields: (keyof R & string)[] = []

  function open(values: Partial<R> = {}) {
    ID0.value = values.ID ?? 0
    // Numbers that are still to be typed start empty.
    const typed = fields.filter(({ as }) => as === 'digits').map(({ field }) => [field, ''])
    Object.assign(form, blank, ID0.value ? {} : Object.fromEntries(typed), values)
    opened = { ...form, ID: ID0.value }
    const named = fields.map(({ field }) => field)
    sentFields = ID0.value ? named : [...new Set([...named, ...(Object.keys(values) as typeof named)])]
    return question.ask()
  }

  async function save() {
    const error = missing?.(form, !ID0.value)
    if (error) return typeof error === 'string' ? notifyError(error) : notifyInvalid(...error)
    const body = changedBody(form, opened, sentFields)
    const reply = ID0.value ? await sendChanges(body, (changes) => update(changes, ID0.value)) : await insert(body)
    if (notifyResult(reply, ID0.value ? '更新' : '新建')) question.answer('yes')
  }

  return proxyRefs({ question, form, ID0, open, save })
}
