import { audioFolders, pictureFolders } from '../../records/folders'
import { type Item, newElement, newPage } from '../../records/item'
import { cover, type Item0, uses } from '../../records/item0'
import { type Links, relinked, withTrigger } from '../../records/links'
import type { Audio } from '../../records/media'
import { roles } from '../../records/user'
import type { ServerContext } from '../db/context'
import type { Caller } from '../http/endpoint'
import { text } from '../http/values'
import { pictureFields } from '../media/slots'

/*
 * A lesson owns pages or questions, and these own elements or answers. Every media slot gets its media record when it is
 * created, so pictures and sounds can be put into slots without a change to the lesson's own records.
 */

/** The fields of a record, including those that replies and lesson files add. */
export type Fields = Record<string, unknown>

/** Returns the objects in an unchecked value that should be a list of records. */
export const listOf = <T = Fields>(value: unknown) =>
  (Array.isArray(value) ? value.filter((entry) => entry && typeof entry === 'object') : []) as T[]

const now = () => new Date().toISOString()

const lessonPictureFolder = ({ Role }: Caller) =>
  Role === roles.administrator ? pictureFolders.syslspictreeID : pictureFolders.perlspictreeID

/** Inserts the record of a picture slot, with the file that the same slot of `source` has, if any. */
export function newPicture(
  context: ServerContext,
  user: Caller,
  slot: string,
  source: Fields,
  folder = lessonPictureFolder(user),
) {
  const file = Object.entries(pictureFields(slot)).map(([field, slotField]) => [field, source[slotField]])
  return context.tables.pictures.insert({
    ...Object.fromEntries(file),
    Tid: folder,
    Title: text(source[`Pictitle${slot}`]),
    Cid: user.ID,
    Cdate: now(),
  })
}

/** Inserts the record of a sound slot, or of a slot's variant in another voice. */
const newAudio = (context: ServerContext, user: Caller, fields: Partial<Audio>) =>
  context.tables.audios.insert({
    ...fields,
    Tid: user.Role === roles.administrator ? audioFolders.syslsautreeID : audioFolders.perlsautreeID,
    Cid: user.ID,
    Cdate: now(),
  })

/** Inserts a lesson with its media slots and returns its ID. Missing fields are taken from `source`. */
export function newLesson(context: ServerContext, user: Caller, fields: Fields, source: Fields = context.tables.lessons.blank) {
  const pictures = { Picid0: newPicture(context, user, '0', source), Picid1: newPicture(context, user, '1', source) }
  return context.tables.lessons.insert({ ...fields, ...pictures, Cid: user.ID, Cdate: now() }, source)
}

/**
 * Inserts a page or question, or with a `Pid` an element or answer, and returns its ID. Missing fields and the media are
 * taken from `source`; `voiceIDs` maps the voice versions of its sounds to those of the new item's lesson.
 */
export function newItem(
  context: ServerContext,
  user: Caller,
  fields: Fields,
  source: Fields = fields.Pid ? newElement : newPage,
  voiceIDs: ReadonlyMap<number, number> = new Map(),
) {
  // A sound in a voice that no lesson lists is kept unheard: no voice gets a negative ID.
  const newVoiceID = (id: number) => voiceIDs.get(id) ?? -Math.abs(id)
  const variants = (source.audios ?? []) as Audio[]
  const newSoundSlot = (slot: '' | '0') => {
    const [Txt, Filename, Written] = [source[`Autxt${slot}`], source[`Aufilename${slot}`], source[`Auwritten${slot}`]].map(text)
    const slotID = newAudio(context, user, { Txt, Filename, Written })
    for (const { Alterid, Lessonaudioid, Txt, Filename, Written } of variants)
      if (Alterid === source[`Auid${slot}`])
        newAudio(context, user, { Alterid: slotID, Lessonaudioid: newVoiceID(Lessonaudioid), Txt, Filename, Written })
    return slotID
  }
  const row = {
    ...fields,
    Cid: user.ID,
    Cdate: now(),
    Picid: newPicture(context, user, '', source),
    Picid1: newPicture(context, user, '1', source),
    Auid: newSoundSlot(''),
    Auid0: newSoundSlot('0'),
    Vtid: source.Vtfilename ? newPicture(context, user, '', { Picfilename: source.Vtfilename }) : 0,
  }
  return context.tables.items.insert(row, source)
}

/** Inserts the element that covers a new page and will show its picture. */
export const newBackground = (context: ServerContext, user: Caller, page: Pick<Item, 'ID' | 'Lid' | 'Bgheight'>, ID = 0) =>
  newItem(context, user, { ...cover(page.Bgheight), ID, Lid: page.Lid, Pid: page.ID })

/** Updates the links of elements after others got new IDs or left their page; see `relinked`. */
export function relink(
  { store, tables }: ServerContext,
  elementIDs: readonly number[],
  newIDs: ReadonlyMap<number, number> = new Map(),
) {
  const linked = store.db
    .prepare(
      `SELECT ID, Pid, Mid, Audioids FROM item
      WHERE ID IN (SELECT value FROM json_each(?)) AND (Mid <> '' OR Audioids NOT IN ('', '[]'))`,
    )
    .all(JSON.stringify(elementIDs)) as (Links & Pick<Item0, 'ID' | 'Pid'>)[]
  const findOnPage = store.db.prepare('SELECT 1 FROM item WHERE ID = ? AND Pid = ?')
  for (const element of linked) {
    const isOnPage = (id: number) => Boolean(findOnPage.get(id, element.Pid))
    tables.items.update(element.ID, relinked(element, newIDs, isOnPage))
  }
}

/** Makes the listed static elements, and no others of the page `Pid`, appear with the element `ID`. */
export function setDependents({ tables }: ServerContext, { ID, Pid }: Pick<Item0, 'ID' | 'Pid'>, dependents: readonly number[]) {
  const appearing = new Set(dependents)
  for (const other of tables.items.where({ Pid, Static: uses.static })) {
    const Mid = withTrigger(other.Mid, ID, appearing.has(other.ID))
    if (Mid !== other.Mid) tables.items.update(other.ID, { Mid })
  }
}

/** Returns whether an item is a page or question of the lesson. Only those have children. */
export const isPageOf = ({ tables }: ServerContext, ID: number, Lid: number) => tables.items.ids({ ID, Lid, Pid: 0 }).length > 0

/** Returns the IDs of the elements or answers of pages or questions. */
export const childrenOf = ({ store }: ServerContext, items: readonly number[]) =>
  store.db
    .prepare('SELECT ID FROM item WHERE Pid IN (SELECT value FROM json_each(?))')
    .pluck()
    .all(JSON.stringify(items)) as number[]

/** Deletes pages, questions, elements or answers, and the links to them. */
export function removeItems(context: ServerContext, ids: readonly number[]) {
  const { store, tables } = context
  const parents = store.db.prepare('SELECT DISTINCT Pid FROM item WHERE Pid AND ID IN (SELECT value FROM json_each(?))')
  const pages = parents.pluck().all(JSON.stringify(ids)) as number[]
  tables.items.remove(ids)
  relink(context, childrenOf(context, pages))
}
