import { roles } from '../../records/user'
import { mayPlay } from '../access/lessons'
import type { ServerContext } from '../db/context'
import { type Caller, done, refuse } from '../http/endpoint'
import { inPieces } from '../http/turns'

/*
 * Large lessons are made and deleted in pieces, between which others are served. Meanwhile all of it belongs to lessons that
 * nobody sees, and one step at the end puts it into its place. What a failure or a killed server leaves behind is deleted.
 */

/** The `Cid` of lessons that are being made or deleted. */
export const authorOfUnfinished = -1

/** Hides lessons, which is all that others notice of their deletion. `removeLessons` does the rest. */
export const hideLessons = ({ tables }: ServerContext, ids: readonly number[]) =>
  tables.lessons.updateWhere({ ID: ids }, { Cid: authorOfUnfinished, Classify: 0 })

/** Deletes lessons. It can be interrupted between their items, elements before their pages. */
export function* removeLessons(context: ServerContext, ids: readonly number[]): Generator<void, void> {
  const { store, tables } = context
  hideLessons(context, ids)
  const sql = 'SELECT ID FROM item WHERE Lid IN (SELECT value FROM json_each(?)) ORDER BY Pid = 0'
  for (const id of store.db.prepare(sql).pluck().all(JSON.stringify(ids)) as number[]) {
    tables.items.remove([id])
    yield
  }
  tables.lessons.remove(ids)
}

/** Deletes what a killed server has left unfinished. */
export const removeUnfinishedLessons = (context: ServerContext) =>
  inPieces(removeLessons(context, context.tables.lessons.ids({ Cid: authorOfUnfinished })), context.store)

/**
 * Runs work that adds the lessons that it makes to `unfinished`, and gives them their author in its last piece. If it fails,
 * nothing of them stays.
 */
export async function makeInPieces<T>(context: ServerContext, make: (unfinished: number[]) => Generator<void, T>): Promise<T> {
  const unfinished: number[] = []
  try {
    return await inPieces(make(unfinished), context.store)
  } catch (error) {
    const left = context.tables.lessons.ids({ ID: unfinished, Cid: authorOfUnfinished })
    await inPieces(removeLessons(context, left), context.store)
    throw error
  }
}

/** Returns those of the lessons that are still there. One that was deleted after it was sold is there only for its buyers. */
export function presentLessons(context: ServerContext, user: Caller, ids: readonly number[]) {
  const isBuyers = (id: number) => user.Role !== roles.administrator && mayPlay(context, user, [id])
  const found = context.tables.lessons.where({ ID: ids }).filter(({ Cid }) => Cid !== authorOfUnfinished)
  const present = new Set(found.filter(({ ID, Cid }) => Cid >= 0 || isBuyers(ID)).map(({ ID }) => ID))
  return ids.filter((id) => present.has(id))
}

/** Returns the reply to a command that did what it could: of the lessons that were ticked, others may have deleted some. */
export function doneWithPresent(action: string, present: readonly number[], ticked: readonly number[]) {
  if (!present.length) refuse('所选的课程已经不在了！')
  const gone = ticked.length - present.length
  return done(gone ? `${action}了${present.length}门课程，另外${gone}门已经不在了。` : '')
}

/** Returns whether there are such lessons, and all of them. Of one that is being deleted, some elements may have gone already. */
export function arePresent({ tables }: ServerContext, ids: readonly number[]) {
  const present = tables.lessons.where({ ID: ids }).filter(({ Cid }) => Cid !== authorOfUnfinished)
  return present.length > 0 && present.length === new Set(ids).size
}
