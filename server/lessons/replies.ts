import { type ElementList, elementLists, type Item } from '../../records/item'
import { type Item0, item0ReplyFields } from '../../records/item0'
import { type Lesson, lessonReplyFields } from '../../records/lesson'
import { mayReadFolder } from '../access/sys'
import type { ServerContext } from '../db/context'
import { guest } from '../http/credentials'
import type { Caller } from '../http/endpoint'
import { mediaUrl, addAudioSlots, addPictureSlots, withPlacesFor } from '../media/slots'
import { addSoundEffects } from './soundEffects'

type Row = Record<string, unknown>

/** A text column of another table that replies include. */
interface Lookup {
  /** the row's field that holds the other record's ID */
  foreignKey: string
  /** the column to read, as `table.column` */
  source: string
  /** the row's field that receives the text */
  as: string
  format?: (text: string) => string
}

/** Adds a looked-up text to every row, with one query for all rows. A missing record gives an empty text. */
function addLookup({ store }: ServerContext, rows: object[], { foreignKey, source, as, format = String }: Lookup) {
  const [table, column] = source.split('.')
  const ids = [...new Set((rows as Row[]).map((row) => row[foreignKey]))]
  const sql = `SELECT ID, "${column}" FROM "${table}" WHERE ID IN (SELECT value FROM json_each(?))`
  const texts = new Map(store.db.prepare(sql).raw().all(JSON.stringify(ids)) as [unknown, string][])
  for (const row of rows as Row[]) row[as] = format(texts.get(row[foreignKey]) ?? '')
}

/** Adds the names of their users to lesson rows, and the folder's title if the reader may see that folder. */
function addNames(context: ServerContext, rows: object[], reader: Caller) {
  addLookup(context, rows, { foreignKey: 'Cid', source: 'user.Realname', as: 'Realname' })
  addLookup(context, rows, { foreignKey: 'Ownerid', source: 'user.Realname', as: 'Ownername' })
  addLookup(context, rows, { foreignKey: 'Classify', source: 'sys.Title', as: 'Classifytitle' })
  const folders = new Set((rows as Lesson[]).map(({ Classify }) => Classify))
  const hidden = new Set([...folders].filter((folder) => !mayReadFolder(context, reader, folder)))
  for (const row of rows as Lesson[]) if (hidden.has(row.Classify)) row.Classifytitle = ''
}

/** Adds to lesson rows what replies include: pictures, names and sound effects. */
export function lessonsForReply(context: ServerContext, lessons: object[], reader: Caller = guest): Lesson[] {
  const rows = withPlacesFor(lessons, lessonReplyFields)
  addPictureSlots(context, rows, ['0', '1'])
  addNames(context, rows, reader)
  addSoundEffects(context, rows as Row[])
  return rows as Lesson[]
}

/** Adds to item rows what replies include: pictures, subtitles, and the sounds of the given voice version. */
export function itemsForReply(context: ServerContext, items: object[], lessonaudioid = 0): (Item & Item0)[] {
  const rows = withPlacesFor(items, item0ReplyFields)
  addPictureSlots(context, rows, ['', '1'])
  addAudioSlots(context, rows, ['', '0'], lessonaudioid)
  addLookup(context, rows, { foreignKey: 'Vtid', source: 'picture.Filename', as: 'Vtfilename', format: mediaUrl })
  return rows as (Item & Item0)[]
}

/** Reading this many items takes about ten milliseconds. */
const itemsAtOnce = 100

/**
 * Returns the pages or questions of a lesson, each with its children sorted into `elementLists` by their use. It can be
 * interrupted, since a lesson may have thousands.
 */
export function* itemTreeForReply(context: ServerContext, lesson: number, lessonaudioid: number): Generator<void, Item[]> {
  const ids = context.store.db.prepare('SELECT ID FROM item WHERE Lid = ? ORDER BY Seq, ID').pluck().all(lesson) as number[]
  const rows: (Item & Item0)[] = []
  for (let at = 0; at < ids.length; at += itemsAtOnce) {
    rows.push(...itemsForReply(context, context.tables.items.where({ ID: ids.slice(at, at + itemsAtOnce) }), lessonaudioid))
    yield
  }
  const items = new Map<number, Item>()
  for (const row of rows) {
    if (row.Pid) continue
    for (const list of Object.values(elementLists)) row[list] = []
    items.set(row.ID, row)
  }
  for (const row of rows) {
    // An element of an unknown use, which a lesson file may bring, is kept but not shown.
    const list = elementLists[row.Static] as ElementList | undefined
    if (list) items.get(row.Pid)?.[list]!.push(row)
  }
  return [...items.values()]
}

interface TitleNode {
  ID: number
  itemvs?: object[]
}

/** Adds to each lesson the titles of its pages, and optionally those of the pages' elements. */
export function addItemTitles<L extends TitleNode>({ store }: ServerContext, lessons: L[], withElements: boolean): L[] {
  const sql = `SELECT ID, Lid, Pid, Title, Seq FROM item WHERE Lid IN (SELECT value FROM json_each(?))
    ${withElements ? '' : 'AND Pid = 0'} ORDER BY Pid, Seq, ID`
  const byID = new Map(lessons.map((lesson) => [lesson.ID, Object.assign(lesson, { itemvs: [] as object[] })]))
  const pages = new Map<number, object[]>()
  const rows = store.db.prepare(sql).all(JSON.stringify([...byID.keys()])) as (TitleNode & { Lid: number; Pid: number })[]
  for (const { Lid, Pid, ...row } of rows) {
    if (withElements && !Pid) pages.set(row.ID, (row.itemvs = []))
    ;(Pid ? pages.get(Pid) : byID.get(Lid)?.itemvs)?.push(row)
  }
  return lessons
}
