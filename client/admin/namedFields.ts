import type { Field } from '../kit/fields'
import type { Row } from '../kit/list'

/** Returns the ID and the given fields of a gateway's record, labelled with the names that the gateway uses. */
export const namedFields = <R extends Row>(...names: (keyof R & string)[]): Field<R>[] => [
  { label: 'ID', field: 'ID', as: 'digits', width: 80 },
  ...names.map((field) => ({ label: field, field })),
]
