import { audioFolders, pictureFolders } from '../../records/folders'
import { type Item, newElement, newPage } from '../../records/item'
import { cover, type Item0 } from '../../records/item0'
import type { Audio } from '../../records/media'
import type { ServerContext } from '../db/context'
import type { Caller } from '../http/endpoint'
import { removeAudios, removePictures } from '../media/records'
import { pictureFields } from '../media/slots'

/*
 * How a lesson is put together. A lesson owns pages or questions, these own elements or answers, and every media slot
 * owns its media record from birth: pictures and sounds are put into slots without touching the lesson.
 */

/** Fields of records, with what replies and lesson files show besides. */
export type Fields = Record<string, unknown>

/** The records in what should be a list of them. */
export const listOf = <T = Fields>(value: unknown) =>
  (Array.isArray(value) ? value.filter((entry) => entry && typeof entry === 'object') : []) as T[]

const now = () => new Date().toISOString()

/** The record of a picture slot. It may show what the slot of another record shows, and is empty otherwise. */
export function newPicture(context: ServerContext, user: Caller, slot: string, like: Fields) {
  const Linkid = like[`Piclinkid${slot}`]
  const file = Object.entries(pictureFields(slot)).map(([field, shown]) => [field, like[shown]])
  return context.tables.pictures.insert({
    ...(Linkid ? { Linkid } : Object.fromEntries(file)),
    Tid: user.Role === 1 ? pictureFolders.syslspictreeID : pictureFolders.perlspictreeID,
    Title: like[`Pictitle${slot}`],
    Cid: user.ID,
    Cdate: now(),
  })
}

/** The record of a sound slot, or a slot's sound in another voice. */
const newAudio = (context: ServerContext, user: Caller, fields: Fields) =>
  context.tables.audios.insert({
    ...fields,
    Tid: user.Role === 1 ? audioFolders.syslsautreeID : audioFolders.perlsautreeID,
    Cid: user.ID,
    Cdate: now(),
  })

/** A new lesson. What the fields leave open may come from a lesson `like` it. */
export function newLesson(context: ServerContext, user: Caller, fields: Fields, like: Fields = context.tables.lessons.blank) {
  const pictures = { Picid0: newPicture(context, user, '0', like), Picid1: newPicture(context, user, '1', like) }
  return context.tables.lessons.insert({ ...fields, ...pictures, Cid: user.ID, Cdate: now() }, like)
}

/**
 * A new page or question of a lesson, or with a `Pid` one of its elements or answers. What the fields leave open may come
 * from an item `like` it, media included; `voices` says to which voice versions that one's sounds in other voices go.
 */
export function newItem(
  context: ServerContext,
  user: Caller,
  fields: Fields,
  like: Fields = fields.Pid ? newElement : newPage,
  voices: ReadonlyMap<number, number> = new Map(),
) {
  const sound = (slot: '' | '0') => {
    const Alterid = newAudio(context, user, { Txt: like[`Autxt${slot}`], Filename: like[`Aufilename${slot}`] })
    for (const variant of (like.audios ?? []) as Audio[]) {
      const Lessonaudioid = voices.get(variant.Lessonaudioid)
      if (Lessonaudioid && variant.Alterid === like[`Auid${slot}`])
        newAudio(context, user, { Alterid, Lessonaudioid, Txt: variant.Txt, Filename: variant.Filename })
    }
    return Alterid
  }
  const own = {
    ...fields,
    Cid: user.ID,
    Cdate: now(),
    Picid: newPicture(context, user, '', like),
    Picid1: newPicture(context, user, '1', like),
    Auid: sound(''),
    Auid0: sound('0'),
    Vtid: like.Vtfilename ? newPicture(context, user, '', { Picfilename: like.Vtfilename }) : 0,
  }
  return context.tables.items.insert(own, like)
}

/** The element that covers a new page and awaits its picture. */
export const newBackground = (context: ServerContext, user: Caller, page: Pick<Item, 'ID' | 'Lid' | 'Bgheight'>, ID = 0) =>
  newItem(context, user, { ...cover(page.Bgheight), ID, Lid: page.Lid, Pid: page.ID })

/**
 * Elements name others of their page: those that make them appear, and those that sound during a video. This follows
 * the ones that got new IDs, and drops those that no longer stand on the page.
 */
export function relink(
  { store, tables }: ServerContext,
  elements: readonly number[],
  became: ReadonlyMap<number, number> = new Map(),
) {
  const linked = store.db
    .prepare(
      `SELECT ID, Pid, Mid, Audioids FROM item
      WHERE ID IN (SELECT value FROM json_each(?)) AND (Mid <> '' OR Audioids NOT IN ('', '[]'))`,
    )
    .all(JSON.stringify(elements)) as { ID: number; Pid: number; Mid: string; Audioids: string }[]
  const stands = store.db.prepare('SELECT 1 FROM item WHERE ID = ? AND Pid = ?')
  for (const { ID, Pid, Mid, Audioids } of linked) {
    const follow = (id: unknown) => {
      const other = became.get(Number(id)) ?? Number(id)
      return stands.get(other, Pid) ? other : 0
    }
    // A cue may still wait for its sound.
    const cues = cuesOf(Audioids).map((cue) => ({ ...cue, ID: cue.ID && follow(cue.ID) }))
    tables.items.update(ID, {
      Mid: Mid.split(',').map(follow).filter(Boolean).join(),
      Audioids: cues.filter(({ ID }) => ID !== 0),
    })
  }
}

/** The sounds of a video. A text that is no such list counts as none, as players take it. */
function cuesOf(text: string) {
  try {
    return listOf<{ ID: unknown }>(JSON.parse(text))
  } catch {
    return []
  }
}

/** The elements or answers of pages or questions. */
export const childrenOf = ({ store }: ServerContext, items: readonly number[]) =>
  store.db
    .prepare('SELECT ID FROM item WHERE Pid IN (SELECT value FROM json_each(?))')
    .pluck()
    .all(JSON.stringify(items)) as number[]

/** Deletes the records of slots. Most are empty, and only files and sounds in other voices need more care than that. */
function removeMedia(context: ServerContext, pictures: number[], audios: number[]) {
  const { store, tables } = context
  const among = (sql: string, ids: number[]) => store.db.prepare(sql).pluck().all(JSON.stringify(ids)) as number[]
  const shown = `SELECT ID FROM picture WHERE ID IN (SELECT value FROM json_each(?)) AND Filename <> ''`
  const heard = `SELECT ID FROM audio WHERE ID IN (SELECT value FROM json_each(?))
    AND (Filename <> '' OR ID IN (SELECT Alterid FROM audio))`
  removePictures(context, among(shown, pictures))
  removeAudios(context, among(heard, audios))
  tables.pictures.remove(pictures)
  tables.audios.remove(audios)
}

/** Deletes pages, questions, elements or answers with all of their own. */
export function removeItems(context: ServerContext, ids: readonly number[]) {
  const { store, tables } = context
  const all = [...ids, ...childrenOf(context, ids)]
  const sql = 'SELECT Pid, Picid, Picid1, Vtid, Auid, Auid0 FROM item WHERE ID IN (SELECT value FROM json_each(?))'
  const gone = store.db.prepare(sql).all(JSON.stringify(all)) as Item0[]
  removeMedia(
    context,
    gone.flatMap((row) => [row.Picid, row.Picid1, row.Vtid]),
    gone.flatMap((row) => [row.Auid, row.Auid0]),
  )
  tables.items.remove(all)
  const pages = [...new Set(gone.map((row) => row.Pid))].filter(Boolean)
  relink(context, childrenOf(context, pages))
}

/** Deletes lessons with all of their own and what was kept about them; purchases stay on record. Answers how many there were. */
export function removeLessons(context: ServerContext, ids: readonly number[]) {
  const { store, tables } = context
  const list = JSON.stringify(ids)
  const items = 'SELECT ID FROM item WHERE Pid = 0 AND Lid IN (SELECT value FROM json_each(?))'
  removeItems(context, store.db.prepare(items).pluck().all(list) as number[])
  const pictures = tables.lessons.where({ ID: ids }).flatMap((lesson) => [lesson.Picid0, lesson.Picid1])
  removeMedia(context, pictures, [])
  for (const table of ['lessonaudio', 'lessonstep', 'result', 'selectlesson', 'selectcartoon'])
    store.db.prepare(`DELETE FROM "${table}" WHERE Lessonid IN (SELECT value FROM json_each(?))`).run(list)
  return tables.lessons.remove(ids)
}
