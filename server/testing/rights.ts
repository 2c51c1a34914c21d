/**
 * The permissions as tests expect them, in one readable table for each group of endpoints. It stands beside the group in a file whose name
 * ends in `.rights.ts` and exports the table by default; `rights.test.ts` finds it there, tries every line as a guest,
 * student, author and administrator on records of his own and of others, and fails for an endpoint without a line.
 *
 *     export default {
 *       //                   guest student author    administrator
 *       'thing/getthings':   ['no', 'own', 'family', 'all', ({ owner }) => ({ body: { userid: owner.ID } })],
 *       'thing/deletething': ['no', 'no', 'own', 'all', ({ owner, context }) => ({ body: { id: newThing(context, owner) } })],
 *     } satisfies Rights
 *
 * The function makes a record that belongs to `owner` and returns the request that touches it. A trial counts as refused
 * when the reply is a refusal or empty, and then nothing may have changed. What one trial changes is undone before the
 * next. Prettier leaves these files alone, so that the columns can stand under each other.
 */
import type { ServerContext } from '../db/context'
import type { ApiRequest } from './callApi'

/** Whose records a role may touch: nobody's, one's own, those of one's parent too, those of one's students too, everybody's. */
export type Reach = 'no' | 'own' | 'parent' | 'family' | 'all'

export interface Person {
  ID: number
  Role: number
  Pid: number
}

interface Trial extends ApiRequest {
  /** a refusal that counts as permitted, because it comes after the permission check, as in "没有设置…" */
  expectedRefusal?: string
}

export interface Fixture {
  context: ServerContext
  /** whose record the request is about */
  owner: Person
}

export type Rights = Record<
  string,
  [guest: Reach, student: Reach, author: Reach, administrator: Reach, request?: (fixture: Fixture) => Trial]
>
