import { randomBytes } from 'node:crypto'
import { renameSync } from 'node:fs'
import { mkdir, open, rename, writeFile } from 'node:fs/promises'
import { basename, extname, join } from 'node:path'
import { mediaKinds } from '../../records/media'
import type { ServerContext } from '../db/context'
import { Refusal, refuse } from '../http/endpoint'
import { inWorkFolder } from '../services/workFolder'
import { examine, makeThumbnail } from './kinds'

/** What a picture record keeps of its file. */
export interface StoredFile {
  /** 1 picture, 2 video, 3 sound, 4 package */
  Type: number
  Filename: string
  /** small form: 0 none, 1 picture, 2 video */
  Type_0: number
  Filename_0: string
  /** pixels */
  Width: number
  Height: number
}

/** A file of the data folder, which moves away, or a file's content. */
export type Source = string | Uint8Array

export const anyMediaKind = [mediaKinds.picture, mediaKinds.video, mediaKinds.sound, mediaKinds.package]

export const mediaFolder = (folder: string) => join(folder, 'Pictures')
/** A name that a record keeps never leads out of the folder. */
export const mediaPath = (folder: string, filename: string) => join(mediaFolder(folder), basename(filename))

/** Media are read without credentials, so their names can't be guessed. */
export const newName = () => randomBytes(12).toString('hex')

/**
 * Takes a file into the media folder. Its content decides what it is, and what isn't a medium of an accepted kind is
 * refused. It gets a small form and a name of the server's making, without extension: `nameOf` is asked at the last moment,
 * since others may have come to share the file that it replaces.
 */
export const storeFile = (
  { folder }: ServerContext,
  source: Source,
  accepted: readonly number[] = anyMediaKind,
  nameOf = newName,
): Promise<StoredFile> =>
  inWorkFolder(folder, async (work) => {
    const file = join(work, 'file')
    await (typeof source === 'string' ? rename(source, file) : writeFile(file, source))
    const found = await examine(file)
    if (!found || !accepted.includes(found.Type)) refuse('上传文件格式错误！')
    const small = await makeThumbnail(file, found, work).catch((error: unknown) => {
      if (error instanceof Refusal) throw error
      refuse('文件已损坏，无法读取！')
    })
    await mkdir(mediaFolder(folder), { recursive: true })
    for (const path of small ? [file, small.path] : [file]) await settle(path)
    const name = nameOf()
    const Filename = `${name}.${found.extension}`
    const Filename_0 = small ? `${name}_0${extname(small.path)}` : ''
    if (small) renameSync(small.path, mediaPath(folder, Filename_0))
    renameSync(file, mediaPath(folder, Filename))
    return { Type: found.Type, Filename, Type_0: small?.Type ?? 0, Filename_0, Width: found.Width, Height: found.Height }
  })

/** Written to the disk before it is moved: after a crash one whole file is there, the old one or the new one. */
async function settle(file: string) {
  const handle = await open(file, 'r+')
  await handle.sync()
  await handle.close()
}
