import type { Call } from './endpoint'
import { idsOf, type Keys } from './values'

/** Returns the IDs that a request is about. */
export type IDReader<C extends Call = Call> = (call: C) => readonly number[]

/** Reads the IDs under one key of the body. */
export const inBody =
  <Key extends string>(key: Key): IDReader<Call<Keys<Key>>> =>
  ({ body }) =>
    idsOf(body[key])

/** Reads the IDs under one key of the query. */
export const inQuery =
  <Key extends string>(key: Key): IDReader<Call<unknown, Key>> =>
  ({ query }) =>
    idsOf(query[key])

/** Reads a body that is itself a list of IDs. */
export const listed: IDReader = ({ body }) => idsOf(body)
