import type { ServerContext } from '../db/context'

/** Numbers a lesson's pages, and on every page the elements of each kind, 10, 20, 30 in their order. */
export const renumberLesson = ({ store }: ServerContext, lesson: number) =>
  store.db
    .prepare(
      `UPDATE item SET Seq = place.Seq
      FROM (SELECT ID, 10 * row_number() OVER (PARTITION BY Pid, iif(Pid, Static, 0) ORDER BY Seq, ID) AS Seq
        FROM item WHERE Lid = ?) place
      WHERE item.ID = place.ID AND item.Seq <> place.Seq`,
    )
    .run(lesson)

/** Numbers those elements of each use that have a `Seq` between two by where they stand, in steps of 10 from the first. */
export const renumberByPosition = (
  { store }: ServerContext,
  page: number,
  from: number,
  to: number,
  edge: 'Left0' | 'Top0',
  falling: boolean,
) =>
  store.db
    .prepare(
      `UPDATE item SET Seq = place.Seq
      FROM (SELECT ID, @from - 10 + 10 * row_number()
          OVER (PARTITION BY Static ORDER BY ${edge} ${falling ? 'DESC' : 'ASC'}, Seq, ID) AS Seq
        FROM item WHERE Pid = @page AND Seq BETWEEN @from AND @to) place
      WHERE item.ID = place.ID`,
    )
    .run({ page, from, to })

/** The place behind the last of a lesson's pages, or of a page's elements. */
export const nextSeq = ({ store }: ServerContext, { Lid, Pid }: { Lid: number; Pid: number }) =>
  store.db.prepare('SELECT coalesce(max(Seq), 0) + 10 FROM item WHERE Lid = ? AND Pid = ?').pluck().get(Lid, Pid) as number

/** A record got another ID: comma lists that name it follow. */
export const replaceIDInLists = ({ store }: ServerContext, table: string, column: string, from: number, to: number) =>
  store.db
    .prepare(
      `UPDATE "${table}" SET "${column}" = trim(replace(',' || "${column}" || ',', @from, @to), ',')
      WHERE instr(',' || "${column}" || ',', @from)`,
    )
    .run({ from: `,${from},`, to: `,${to},` })
