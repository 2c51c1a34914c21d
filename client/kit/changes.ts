import { type Body, pick, toBody } from '../../records/record'

/** Returns those of the fields whose value in the form is no longer the one that it was opened with. */
export const changedFields = <F extends object, K extends keyof F>(form: F, opened: F, fields: readonly K[]) =>
  fields.filter((field) => JSON.stringify(form[field]) !== JSON.stringify(opened[field]))

/** Returns what a save sends: a new record whole, of another only what was changed, which leaves the rest to whoever edits it too. */
export const changedBody = <F extends { ID: number }>(form: F, opened: F, fields: readonly (keyof F & string)[]): Body<F> =>
  toBody(form, opened.ID ? changedFields(form, opened, fields) : fields)

/** Returns what differs in a request body from the one that would save the record as it was loaded. */
export const changesIn = <B extends object>(body: B, loaded: B): Partial<B> =>
  pick(body, changedFields(body, loaded, Object.keys(body) as (keyof B)[]))

/** Returns a form with the values that all the records have in common. Where they differ it holds null. */
export function sharedValues<F extends object>(records: readonly F[]): F {
  const [first, ...others] = records as [F, ...F[]]
  const differing = others.flatMap((other) => changedFields(other, first, Object.keys(first) as (keyof F)[]))
  return { ...first, ...Object.fromEntries(differing.map((field) => [field, null])) }
}
