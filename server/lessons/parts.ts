import { audioFolders, pictureFolders } from '../../records/folders'
import { type Item, item } from '../../records/item'
import { type Item0, item0 } from '../../records/item0'
import type { Audio } from '../../records/media'
import type { House } from '../app'
import type { Asker } from '../endpoint'
import { removeAudios, removePictures } from '../media/records'

/*
 * How a lesson is put together. A lesson owns pages or questions, these own elements or answers, and every media slot
 * owns its media record from birth: pictures and sounds are put into slots without touching the lesson.
 */

export type Fields = Record<string, unknown>

const now = () => new Date().toISOString()

/** What records and replies say of a slot's picture, by the names that the picture's own record uses. */
export const pictureFields = (slot: string) => ({
  Type: `Pictype${slot}`,
  Filename: `Picfilename${slot}`,
  Type_0: `Pictype${slot}_0`,
  Filename_0: `Picfilename${slot}_0`,
  Width: `Picwidth${slot}`,
  Height: `Picheight${slot}`,
})

/** The record of a picture slot. What the slot shows may be given, its files by their names; a new slot is empty. */
function newPicture({ tables }: House, user: Asker, slot: string, shown: Fields) {
  const Linkid = shown[`Piclinkid${slot}`]
  const file = Object.entries(pictureFields(slot)).map(([field, name]) => [field, shown[name]])
  return tables.pictures.insert({
    Tid: user.Role === 1 ? pictureFolders.syslspictreeID : pictureFolders.perlspictreeID,
    Cid: user.ID,
    Cdate: now(),
    Title: shown[`Pictitle${slot}`],
    ...(Linkid ? { Linkid } : Object.fromEntries(file)),
  })
}

/** The record of a sound slot, or a slot's sound in another voice. */
const newAudio = ({ tables }: House, user: Asker, fields: Fields) =>
  tables.audios.insert({
    ...fields,
    Tid: user.Role === 1 ? audioFolders.syslsautreeID : audioFolders.perlsautreeID,
    Cid: user.ID,
    Cdate: now(),
  })

export const newLesson = (house: House, user: Asker, fields: Fields) =>
  house.tables.lessons.insert({
    ...fields,
    Cid: user.ID,
    Cdate: now(),
    Picid0: newPicture(house, user, '0', fields),
    Picid1: newPicture(house, user, '1', fields),
  })

/**
 * A new page or question of a lesson, or with a `Pid` one of its elements or answers. Sounds in other voices may come
 * along; `voices` says which voice version each belongs to now.
 */
export function newItem(house: House, user: Asker, fields: Fields, voices?: ReadonlyMap<number, number>) {
  const sound = (slot: '' | '0') => {
    const Alterid = newAudio(house, user, { Txt: fields[`Autxt${slot}`], Filename: fields[`Aufilename${slot}`] })
    for (const variant of (fields.audios ?? []) as Audio[]) {
      const Lessonaudioid = voices?.get(variant.Lessonaudioid)
      if (Lessonaudioid && variant.Alterid === fields[`Auid${slot}`])
        newAudio(house, user, { Alterid, Lessonaudioid, Txt: variant.Txt, Filename: variant.Filename })
    }
    return Alterid
  }
  return house.tables.items.insert({
    ...(fields.Pid ? item0 : { ...item, Ufcolor: '#FF0080' }),
    ...fields,
    Cid: user.ID,
    Cdate: now(),
    Picid: newPicture(house, user, '', fields),
    Picid1: newPicture(house, user, '1', fields),
    Auid: sound(''),
    Auid0: sound('0'),
    Vtid: fields.Vtfilename ? newPicture(house, user, '', { Picfilename: fields.Vtfilename }) : 0,
  })
}

/** The element that covers a new page and awaits its picture. */
export const newBackground = (house: House, user: Asker, page: Pick<Item, 'ID' | 'Lid' | 'Bgheight'>) => {
  const box = { Left0: 0, Top0: 0, Width0: 100, Height0: page.Bgheight, Left1: 0, Top1: 0, Width1: 100, Height1: page.Bgheight }
  return newItem(house, user, { ...box, Lid: page.Lid, Pid: page.ID, Seq: 10, Title: '背景图片', Txtpic: 1, Correct: 0 })
}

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
    const cues = cuesOf(Audioids).map((cue) => ({ ...cue, ID: follow(cue.ID) }))
    tables.items.update(ID, { Mid: Mid.split(',').map(follow).filter(Boolean).join(), Audioids: cues.filter((cue) => cue.ID) })
  }
}

/** The sounds of a video. A text that is no such list counts as none, as players take it. */
function cuesOf(text: string): { ID: unknown }[] {
  try {
    const cues = JSON.parse(text)
    return Array.isArray(cues) ? cues : []
  } catch {
    return []
  }
}

/** Deletes pages, questions, elements or answers with all of their own. Answers how many were listed and found. */
export function removeItems(house: House, ids: readonly number[]) {
  const { store, tables } = house
  const all = 'SELECT ID, Pid, Picid, Picid1, Vtid, Auid, Auid0 FROM item WHERE ID IN (SELECT value FROM json_each(@ids))'
  const gone = store.db.prepare(`${all} UNION ${all.replace('ID IN', 'Pid IN')}`).all({ ids: JSON.stringify(ids) }) as Item0[]
  removePictures(house, gone.flatMap((row) => [row.Picid, row.Picid1, row.Vtid]).filter(Boolean))
  removeAudios(house, gone.flatMap((row) => [row.Auid, row.Auid0]).filter(Boolean))
  tables.items.remove(gone.map((row) => row.ID))
  const pages = JSON.stringify(gone.map((row) => row.Pid).filter(Boolean))
  relink(
    house,
    store.db.prepare('SELECT ID FROM item WHERE Pid IN (SELECT value FROM json_each(?))').pluck().all(pages) as number[],
  )
}

/** Deletes lessons with all of their own and what was kept about them; purchases stay on record. */
export function removeLessons(house: House, ids: readonly number[]) {
  const { store, tables } = house
  const list = JSON.stringify(ids)
  const items = 'SELECT ID FROM item WHERE Pid = 0 AND Lid IN (SELECT value FROM json_each(?))'
  removeItems(house, store.db.prepare(items).pluck().all(list) as number[])
  removePictures(
    house,
    tables.lessons.where({ ID: ids }).flatMap((lesson) => [lesson.Picid0, lesson.Picid1]),
  )
  for (const table of ['lessonaudio', 'lessonstep', 'result', 'selectlesson', 'selectcartoon'])
    store.db.prepare(`DELETE FROM "${table}" WHERE Lessonid IN (SELECT value FROM json_each(?))`).run(list)
  tables.lessons.remove(ids)
}
