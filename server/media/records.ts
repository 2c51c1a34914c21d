import { rm } from 'node:fs/promises'
import { parse } from 'node:path'
import type { House } from '../app'
import { newName, pathOf, storeFile, type StoredFile } from './files'
import { kinds } from './kinds'

export { storeFile, type StoredFile } from './files'

/*
 * Files are shared: a copy names the file of its source, and a file goes when no record names it any longer.
 * So copying is a change of rows only, and fits into a transaction.
 */

const named = `SELECT Filename FROM picture UNION ALL SELECT Filename_0 FROM picture UNION ALL SELECT Filename FROM audio`

/** Deletes those files that no record names. It waits for the running transaction: one rolled back keeps its files. */
export function sweep({ store, folder }: House, filenames: readonly string[]) {
  const free = filenames.filter(Boolean)
  if (!free.length) return
  setImmediate(() => {
    if (!store.db.open) return
    const unnamed = store.db
      .prepare(`SELECT value FROM json_each(?) WHERE value NOT IN (${named})`)
      .pluck()
      .all(JSON.stringify(free)) as string[]
    for (const name of unnamed) rm(pathOf(folder, name), { force: true }).catch(console.error)
  })
}

/** The record whose file a picture shows: its own, or the one it refers to. */
export function ownerOf({ tables }: House, id: number) {
  const picture = tables.pictures.get(id)
  return picture?.Linkid ? tables.pictures.get(picture.Linkid) : picture
}

/** Deletes pictures. Where others refer to one of them, the first of these takes its file over. */
export function removePictures(house: House, ids: readonly number[]) {
  const { store, tables } = house
  store.whole(() => {
    const gone = tables.pictures.where({ ID: ids })
    for (const picture of gone) {
      const [heir, ...others] = tables.pictures
        .where({ Linkid: picture.ID }, 'ID')
        .filter((reference) => !ids.includes(reference.ID))
      if (!heir) continue
      tables.pictures.update(heir.ID, { ...fileOf(picture), Linkid: 0 })
      for (const other of others) tables.pictures.update(other.ID, { Linkid: heir.ID })
    }
    tables.pictures.remove(ids)
    sweep(
      house,
      gone.flatMap((picture) => [picture.Filename, picture.Filename_0]),
    )
  })
}

const fileOf = ({ Type, Filename, Type_0, Filename_0, Width, Height }: StoredFile): StoredFile => ({
  Type,
  Filename,
  Type_0,
  Filename_0,
  Width,
  Height,
})

/** The record `into` shows the file of `from` from now on, as its own; later changes of `from` don't reach it. */
export function copyPicture(house: House, from: number, into: number) {
  const source = ownerOf(house, from)
  const target = house.tables.pictures.get(into)
  if (!source || !target || from === into) return
  house.tables.pictures.update(into, { ...fileOf(source), Linkid: 0 })
  sweep(house, [target.Filename, target.Filename_0])
}

/** Deletes sounds, with their variants in other voices. */
export function removeAudios(house: House, ids: readonly number[]) {
  const { store, tables } = house
  store.whole(() => {
    const gone = [...tables.audios.where({ ID: ids }), ...tables.audios.where({ Alterid: ids.filter(Boolean) })]
    tables.audios.remove(gone.map((sound) => sound.ID))
    sweep(
      house,
      gone.map((sound) => sound.Filename),
    )
  })
}

/** The record `into` plays the sound of `from` from now on, and has its text. Variants are records of their own. */
export function copyAudio(house: House, from: number, into: number) {
  const source = house.tables.audios.get(from)
  const target = house.tables.audios.get(into)
  if (!source || !target || from === into) return
  house.tables.audios.update(into, { Filename: source.Filename, Txt: source.Txt })
  sweep(house, [target.Filename])
}

/** The name that a replaced file keeps, for pages that know its address. One that others share stays theirs. */
function nameFor({ store }: House, filename: string) {
  const users = store.db.prepare(`SELECT count(*) FROM (${named}) WHERE Filename = ?`).pluck().get(filename) as number
  return filename && users === 1 ? parse(filename).name : newName()
}

/** Gives a picture record a new file; a reference to another record becomes one with a file of its own. */
export async function fillPicture(house: House, id: number, source: string | Uint8Array, accepted?: readonly number[]) {
  const { tables } = house
  const stored = await storeFile(house, source, accepted, nameFor(house, tables.pictures.get(id)?.Filename ?? ''))
  const before = tables.pictures.get(id)
  tables.pictures.update(id, { ...stored, Linkid: 0 })
  sweep(house, [before?.Filename ?? '', before?.Filename_0 ?? '', stored.Filename, stored.Filename_0])
  return stored
}

/** Gives an audio record a new sound. */
export async function fillAudio(house: House, id: number, source: string | Uint8Array) {
  const { tables } = house
  const stored = await storeFile(house, source, [kinds.sound], nameFor(house, tables.audios.get(id)?.Filename ?? ''))
  const before = tables.audios.get(id)
  tables.audios.update(id, { Filename: stored.Filename })
  sweep(house, [before?.Filename ?? '', stored.Filename])
  return stored
}
