import { rm } from 'node:fs/promises'
import { parse } from 'node:path'
import { mediaKinds } from '../../records/media'
import type { ServerContext } from '../db/context'
import { newName, mediaPath, type Source, storeFile, type StoredFile } from './files'

/*
 * Files are shared: a copy names the file of its source, and a file goes when no record names it any longer.
 * So copying is a change of rows only, and fits into a transaction.
 */

/** How many records name a file. */
const names = `(SELECT count(*) FROM picture WHERE Filename = name) + (SELECT count(*) FROM picture WHERE Filename_0 = name)
  + (SELECT count(*) FROM audio WHERE Filename = name)`

/** Deletes those files that no record names. It waits for the running transaction: one rolled back keeps its files. */
export function deleteUnusedFiles({ store, folder }: ServerContext, filenames: readonly string[]) {
  const freed = JSON.stringify(filenames.filter(Boolean))
  setImmediate(() => {
    if (!store.db.open) return
    const sql = `SELECT value AS name FROM json_each(?) WHERE ${names} = 0`
    for (const name of store.db.prepare(sql).pluck().all(freed) as string[])
      rm(mediaPath(folder, name), { force: true }).catch(console.error)
  })
}

/** Takes files in for new records, in one transaction: all of them, or none. */
export async function storeFiles<T>(
  context: ServerContext,
  sources: readonly Source[],
  accepted: readonly number[],
  use: (stored: StoredFile[]) => T,
): Promise<T> {
  const results = await Promise.allSettled(sources.map((source) => storeFile(context, source, accepted)))
  const stored = results.flatMap((result) => (result.status === 'fulfilled' ? result.value : []))
  try {
    for (const result of results) if (result.status === 'rejected') throw result.reason
    return context.store.transaction(() => use(stored))
  } finally {
    deleteUnusedFiles(
      context,
      stored.flatMap(({ Filename, Filename_0 }) => [Filename, Filename_0]),
    )
  }
}

/** The name that a file replaced by another keeps, so that pages find the new one. A shared file stays as it is. */
function nameFor({ store }: ServerContext, filename: string) {
  const users = store.db.prepare(`SELECT ${names} FROM (SELECT ? AS name)`).pluck().get(filename)
  return filename && users === 1 ? parse(filename).name : newName()
}

const noFile: StoredFile = { Type: 0, Filename: '', Type_0: 0, Filename_0: '', Width: 0, Height: 0 }
const fileOf = ({ Type, Filename, Type_0, Filename_0, Width, Height }: StoredFile) => {
  return { Type, Filename, Type_0, Filename_0, Width, Height }
}

/** The record whose file a picture shows: its own, or the one it refers to. */
export function ownerOf({ tables }: ServerContext, id: number) {
  const picture = tables.pictures.get(id)
  return picture?.Linkid ? tables.pictures.get(picture.Linkid) : picture
}

/** Changes what pictures show. Those that refer to them go along. */
function show(context: ServerContext, ids: readonly number[], shown: Partial<StoredFile> & { Linkid: number }) {
  const { tables } = context
  const before = tables.pictures.where({ ID: ids })
  for (const { ID } of before) {
    tables.pictures.update(ID, { ...noFile, ...shown })
    if (shown.Linkid) for (const reference of tables.pictures.where({ Linkid: ID })) tables.pictures.update(reference.ID, shown)
  }
  deleteUnusedFiles(
    context,
    before.flatMap((picture) => [picture.Filename, picture.Filename_0]),
  )
}

/** Takes the files from pictures. Where others refer to one of them, the first of these takes its file over. */
export function emptyPictures(context: ServerContext, ids: readonly number[]) {
  const { store, tables } = context
  store.transaction(() => {
    for (const picture of tables.pictures.where({ ID: ids })) {
      const references = tables.pictures.where({ Linkid: picture.ID }, 'ID').filter(({ ID }) => !ids.includes(ID))
      const [heir, ...others] = references
      if (heir) tables.pictures.update(heir.ID, { ...fileOf(picture), Linkid: 0 })
      for (const other of others) tables.pictures.update(other.ID, { Linkid: heir!.ID })
    }
    show(context, ids, { Linkid: 0 })
  })
}

/** Deletes pictures. Those that refer to them stay usable. */
export function removePictures(context: ServerContext, ids: readonly number[]) {
  context.store.transaction(() => {
    emptyPictures(context, ids)
    context.tables.pictures.remove(ids)
  })
}

/** The record `into` shows the file of `from` as its own from now on; later changes of `from` don't reach it. */
export function copyPicture(context: ServerContext, from: number, into: number) {
  const source = ownerOf(context, from)
  if (source && source.ID !== into) show(context, [into], { ...fileOf(source), Linkid: 0 })
}

/** The record `into` shows whatever `from` shows, now and later. */
export function linkPicture(context: ServerContext, from: number, into: number) {
  const source = ownerOf(context, from)
  if (source && source.ID !== into) show(context, [into], { Linkid: source.ID })
}

/** Puts a file that has just been stored into pictures, in place of what they show. */
export const setPictureFile = (context: ServerContext, ids: readonly number[], stored: StoredFile) =>
  show(context, ids, { ...stored, Linkid: 0 })

/** Gives pictures a new file. One that referred to another has a file of its own afterwards. */
export async function fillPictures(context: ServerContext, ids: readonly number[], source: Source, accepted?: readonly number[]) {
  const before = () => (ids.length === 1 && context.tables.pictures.get(ids[0]!)?.Filename) || ''
  const stored = await storeFile(context, source, accepted, () => nameFor(context, before()))
  context.store.transaction(() => setPictureFile(context, ids, stored))
  deleteUnusedFiles(context, [stored.Filename, stored.Filename_0])
  return stored
}

/** Lets audio records play another file. */
export function setAudioFile(context: ServerContext, ids: readonly number[], Filename: string) {
  const before = context.tables.audios.where({ ID: ids })
  for (const { ID } of before) context.tables.audios.update(ID, { Filename })
  deleteUnusedFiles(
    context,
    before.map((sound) => sound.Filename),
  )
}

/** The record `into` plays the sound of `from` from now on, and keeps its text. Variants are copied one by one. */
export function copyAudio(context: ServerContext, from: number, into: number) {
  const source = context.tables.audios.get(from)
  if (!source) return
  setAudioFile(context, [into], source.Filename)
  context.tables.audios.update(into, { Txt: source.Txt })
}

/** Gives an audio record a new sound; answers its file. */
export async function fillAudio(context: ServerContext, id: number, source: Source) {
  const before = () => context.tables.audios.get(id)?.Filename ?? ''
  const { Filename } = await storeFile(context, source, [mediaKinds.sound], () => nameFor(context, before()))
  setAudioFile(context, [id], Filename)
  deleteUnusedFiles(context, [Filename])
  return Filename
}

/** Deletes sounds with their variants in other voices. */
export function removeAudios(context: ServerContext, ids: readonly number[]) {
  const { store, tables } = context
  store.transaction(() => {
    const variants = tables.audios.ids({ Alterid: ids.filter(Boolean) })
    setAudioFile(context, [...ids, ...variants], '')
    tables.audios.remove([...ids, ...variants])
  })
}
