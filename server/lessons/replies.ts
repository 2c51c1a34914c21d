import { elementLists, type Item } from '../../records/item'
import type { Item0 } from '../../records/item0'
import type { Lesson } from '../../records/lesson'
import type { ServerContext } from '../db/context'
import { mediaUrl, addAudioSlots, addPictureSlots } from '../media/slots'

type Row = Record<string, unknown>

/** Adds to every row a text of the record that one of its fields names, if that is one of `those`. */
function join(
  { store }: ServerContext,
  rows: object[],
  from: string,
  record: string,
  to: string,
  as = (text: string) => text,
  those = 'true',
) {
  const [table, column] = record.split('.')
  const ids = [...new Set((rows as Row[]).map((row) => row[from]))]
  const sql = `SELECT ID, "${column}" FROM "${table}" WHERE ID IN (SELECT value FROM json_each(?)) AND ${those}`
  const texts = new Map(store.db.prepare(sql).raw().all(JSON.stringify(ids)) as [unknown, string][])
  for (const row of rows as Row[]) row[to] = as(texts.get(row[from]) ?? '')
}

/** Lessons as replies carry them. */
export function lessonsForReply(context: ServerContext, rows: object[]): Lesson[] {
  addPictureSlots(context, rows, ['0', '1'])
  join(context, rows, 'Cid', 'user.Realname', 'Realname')
  join(context, rows, 'Ownerid', 'user.Realname', 'Ownername')
  join(context, rows, 'Classify', 'sys.Title', 'Classifytitle')
  // Lessons choose their sound effects from the system's. Any other medium may be somebody's own.
  for (const sound of ['c', 'f', 'p'])
    join(context, rows, `Auid${sound}`, 'picture.Filename', `Aufilename${sound}`, mediaUrl, 'Sysid <> 0')
  return rows as Lesson[]
}

/** Pages, questions, elements or answers as replies carry them, speaking in the voice version asked for. */
export function itemsForReply(context: ServerContext, rows: object[], lessonaudioid = 0): (Item & Item0)[] {
  addPictureSlots(context, rows, ['', '1'])
  addAudioSlots(context, rows, ['', '0'], lessonaudioid)
  join(context, rows, 'Vtid', 'picture.Filename', 'Vtfilename', mediaUrl)
  return rows as (Item & Item0)[]
}

/** The pages or questions of a lesson, each with its elements or answers by what they are for. */
export function itemTreeForReply(context: ServerContext, lesson: number, lessonaudioid: number): Item[] {
  const rows = itemsForReply(context, context.tables.items.where({ Lid: lesson }), lessonaudioid)
  const items = new Map<number, Item>()
  for (const row of rows) {
    if (row.Pid) continue
    for (const list of elementLists) row[list] = []
    items.set(row.ID, row)
  }
  for (const row of rows) items.get(row.Pid)?.[elementLists[row.Static] ?? 'itemvs']!.push(row)
  return [...items.values()]
}

interface Titled {
  ID: number
  itemvs?: object[]
}

/** Adds to lessons the titles of their pages, and where asked for those of the pages' elements, to choose from. */
export function addItemTitles<L extends Titled>({ store }: ServerContext, lessons: L[], elements: boolean): L[] {
  const sql = `SELECT ID, Lid, Pid, Title, Seq FROM item WHERE Lid IN (SELECT value FROM json_each(?))
    ${elements ? '' : 'AND Pid = 0'} ORDER BY Pid, Seq, ID`
  const byID = new Map(lessons.map((lesson) => [lesson.ID, Object.assign(lesson, { itemvs: [] as object[] })]))
  const pages = new Map<number, object[]>()
  const rows = store.db.prepare(sql).all(JSON.stringify([...byID.keys()])) as (Titled & { Lid: number; Pid: number })[]
  for (const { Lid, Pid, ...row } of rows) {
    if (elements && !Pid) pages.set(row.ID, (row.itemvs = []))
    ;(Pid ? pages.get(Pid) : byID.get(Lid)?.itemvs)?.push(row)
  }
  return lessons
}
