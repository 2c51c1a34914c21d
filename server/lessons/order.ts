import { type Edge, type Ordered, seqsByPosition, seqsInOrder, seqStep } from '../../records/order'
import type { ServerContext } from '../db/context'

type OrderRow = Ordered & Record<'ID' | Edge, number>

/** Reads only the columns that ordering needs, because a lesson may have thousands of items with a hundred columns each. */
const readOrderRows = ({ store }: ServerContext, column: 'Lid' | 'Pid', id: number) =>
  store.db.prepare(`SELECT ID, Pid, Static, Seq, Left0, Top0 FROM item WHERE ${column} = ? ORDER BY ID`).all(id) as OrderRow[]

/** Stores the new numbers with one statement, since a lesson may have thousands and a move between them would be undone. */
function saveSeqs({ store }: ServerContext, seqs: readonly [OrderRow, number][]) {
  const changed = seqs.flatMap(([{ ID, Seq: before }, Seq]) => (Seq === before ? [] : [[ID, Seq]]))
  const sql = `UPDATE item SET Seq = value ->> 1 FROM json_each(?) WHERE item.ID = value ->> 0`
  if (changed.length) store.db.prepare(sql).run(JSON.stringify(changed))
}

/** Numbers a lesson's pages, and on every page the elements of each use, 10, 20, 30 in their order. */
export const renumberLesson = (context: ServerContext, lessonID: number) =>
  context.store.transaction(() => saveSeqs(context, seqsInOrder(readOrderRows(context, 'Lid', lessonID))))

/** Numbers a range of a page's elements by their position; see `seqsByPosition`. */
export const renumberByPosition = (
  context: ServerContext,
  pageID: number,
  from: number,
  to: number,
  edge: Edge,
  descending: boolean,
) => saveSeqs(context, seqsByPosition(readOrderRows(context, 'Pid', pageID), from, to, edge, descending))

/** Returns the IDs of a lesson's pages or questions in their order. */
export const pageIDs = ({ store }: ServerContext, lesson: number) =>
  store.db.prepare('SELECT ID FROM item WHERE Lid = ? AND Pid = 0 ORDER BY Seq, ID').pluck().all(lesson) as number[]

/** Returns the `Seq` after the last of a lesson's pages, or of a page's elements. */
export const nextSeq = ({ store }: ServerContext, { Lid, Pid }: { Lid: number; Pid: number }) => {
  const last = store.db.prepare(`SELECT coalesce(max(Seq), 0) FROM item WHERE ${Pid ? 'Pid = ?' : 'Pid = 0 AND Lid = ?'}`).pluck()
  return seqStep + (last.get(Pid || Lid) as number)
}
