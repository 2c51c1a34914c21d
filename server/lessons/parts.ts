import { audioFolders, pictureFolders } from '../../records/folders'
import { type Item, newElement, newPage } from '../../records/item'
import { cover, type Item0 } from '../../records/item0'
import type { Audio } from '../../records/media'
import type { House } from '../house'
import type { Asker } from '../endpoint'
import { removeAudios, removePictures } from '../media/records'
import { pictureFields } from '../slots'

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
export function newPicture(house: House, user: Asker, slot: string, like: Fields) {
  const Linkid = like[`Piclinkid${slot}`]
  const file = Object.entries(pictureFields(slot)).map(([field, shown]) => [field, like[shown]])
  return house.tables.pictures.insert({
    ...(Linkid ? { Linkid } : Object.fromEntries(file)),
    Tid: user.Role === 1 ? pictureFolders.syslspictreeID : pictureFolders.perlspictreeID,
    Title: like[`Pictitle${slot}`],
    Cid: user.ID,
    Cdate: now(),
  })
}

/** The record of a sound slot, or a slot's sound in another voice. */
const newAudio = (house: House, user: Asker, fields: Fields) =>
  house.tables.audios.insert({
    ...fields,
    Tid: user.Role === 1 ? audioFolders.syslsautreeID : audioFolders.perlsautreeID,
    Cid: user.ID,
    Cdate: now(),
  })

/** A new lesson. What the fields leave open may come from a lesson `like` it. */
export function newLesson(house: House, user: Asker, fields: Fields, like: Fields = house.tables.lessons.blank) {
  const pictures = { Picid0: newPicture(house, user, '0', like), Picid1: newPicture(house, user, '1', like) }
  return house.tables.lessons.insert({ ...fields, ...pictures, Cid: user.ID, Cdate: now() }, like)
}

/**
 * A new page or question of a lesson, or with a `Pid` one of its elements or answers. What the fields leave open may come
 * from an item `like` it, media included; `voices` says to which voice versions that one's sounds in other voices go.
 */
export function newItem(
  house: House,
  user: Asker,
  fields: Fields,
  like: Fields = fields.Pid ? newElement : newPage,
  voices: ReadonlyMap<number, number> = new Map(),
) {
  const sound = (slot: '' | '0') => {
    const Alterid = newAudio(house, user, { Txt: like[`Autxt${slot}`], Filename: like[`Aufilename${slot}`] })
    for (const variant of (like.audios ?? []) as Audio[]) {
      const Lessonaudioid = voices.get(variant.Lessonaudioid)
      if (Lessonaudioid && variant.Alterid === like[`Auid${slot}`])
        newAudio(house, user, { Alterid, Lessonaudioid, Txt: variant.Txt, Filename: variant.Filename })
    }
    return Alterid
  }
  const own = {
    ...fields,
    Cid: user.ID,
    Cdate: now(),
    Picid: newPicture(house, user, '', like),
    Picid1: newPicture(house, user, '1', like),
    Auid: sound(''),
    Auid0: sound('0'),
    Vtid: like.Vtfilename ? newPicture(house, user, '', { Picfilename: like.Vtfilename }) : 0,
  }
  return house.tables.items.insert(own, like)
}

/** The element that covers a new page and awaits its picture. */
export const newBackground = (house: House, user: Asker, page: Pick<Item, 'ID' | 'Lid' | 'Bgheight'>, ID = 0) =>
  newItem(house, user, { ...cover(page.Bgheight), ID, Lid: page.Lid, Pid: page.ID })

/**
 * Elements name others of their page: those that make them appear, and those that sound during a video. This follows
 * the ones that got new IDs, and drops those that no longer stand on the page.
 */
export function relink({ store, tables }: House, elements: readonly number[], became: ReadonlyMap<number, number> = new Map()) {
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
export const childrenOf = ({ store }: House, items: readonly number[]) =>
  store.db
    .prepare('SELECT ID FROM item WHERE Pid IN (SELECT value FROM json_each(?))')
    .pluck()
    .all(JSON.stringify(items)) as number[]

/** Deletes the records of slots. Most are empty, and only files and sounds in other voices need more care than that. */
function removeMedia(house: House, pictures: number[], audios: number[]) {
  const { store, tables } = house
  const among = (sql: string, ids: number[]) => store.db.prepare(sql).pluck().all(JSON.stringify(ids)) as number[]
  const shown = `SELECT ID FROM picture WHERE ID IN (SELECT value FROM json_each(?)) AND Filename <> ''`
  const heard = `SELECT ID FROM audio WHERE ID IN (SELECT value FROM json_each(?))
    AND (Filename <> '' OR ID IN (SELECT Alterid FROM audio))`
  removePictures(house, among(shown, pictures))
  removeAudios(house, among(heard, audios))
  tables.pictures.remove(pictures)
  tables.audios.remove(audios)
}

/** Deletes pages, questions, elements or answers with all of their own. */
export function removeItems(house: House, ids: readonly number[]) {
  const { store, tables } = house
  const all = [...ids, ...childrenOf(house, ids)]
  const sql = 'SELECT Pid, Picid, Picid1, Vtid, Auid, Auid0 FROM item WHERE ID IN (SELECT value FROM json_each(?))'
  const gone = store.db.prepare(sql).all(JSON.stringify(all)) as Item0[]
  removeMedia(
    house,
    gone.flatMap((row) => [row.Picid, row.Picid1, row.Vtid]),
    gone.flatMap((row) => [row.Auid, row.Auid0]),
  )
  tables.items.remove(all)
  const pages = [...new Set(gone.map((row) => row.Pid))].filter(Boolean)
  relink(house, childrenOf(house, pages))
}

/** Deletes lessons with all of their own and what was kept about them; purchases stay on record. Answers how many there were. */
export function removeLessons(house: House, ids: readonly number[]) {
  const { store, tables } = house
  const list = JSON.stringify(ids)
  const items = 'SELECT ID FROM item WHERE Pid = 0 AND Lid IN (SELECT value FROM json_each(?))'
  removeItems(house, store.db.prepare(items).pluck().all(list) as number[])
  const pictures = tables.lessons.where({ ID: ids }).flatMap((lesson) => [lesson.Picid0, lesson.Picid1])
  removeMedia(house, pictures, [])
  for (const table of ['lessonaudio', 'lessonstep', 'result', 'selectlesson', 'selectcartoon'])
    store.db.prepare(`DELETE FROM "${table}" WHERE Lessonid IN (SELECT value FROM json_each(?))`).run(list)
  return tables.lessons.remove(ids)
}
