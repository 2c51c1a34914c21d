import { randomBytes } from 'node:crypto'
import { copyFile, mkdir, open, rename, rm, writeFile } from 'node:fs/promises'
import { join, parse } from 'node:path'
import type { House } from '../app'
import { Refusal } from '../services/run'
import { examine, kinds, smallForm } from './kinds'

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

export const mediaFolder = (folder: string) => join(folder, 'Pictures')
export const pathOf = (folder: string, filename: string) => join(mediaFolder(folder), filename)

/** Media are read without credentials, so their names can't be guessed. */
export const newName = () => randomBytes(12).toString('hex')

/**
 * Takes a file into the media folder. Its content decides what it is; what isn't a medium of the accepted kinds
 * is refused. The file gets a name of the server's making (`name`, without extension) and a small form.
 * @param source the file's path, or its content
 */
export async function storeFile(
  { folder }: House,
  source: string | Uint8Array,
  accepted: readonly number[] = Object.values(kinds),
  name = newName(),
): Promise<StoredFile> {
  const work = join(folder, 'work', newName())
  await mkdir(work, { recursive: true })
  await mkdir(mediaFolder(folder), { recursive: true })
  try {
    const file = join(work, 'file')
    await (typeof source === 'string' ? copyFile(source, file) : writeFile(file, source))
    const found = await examine(file)
    if (!found || !accepted.includes(found.Type)) throw new Refusal('上传文件格式错误！')
    const small = await smallForm(file, found, work)
    const stored: StoredFile = {
      Type: found.Type,
      Filename: `${name}.${found.extension}`,
      Type_0: small?.Type ?? 0,
      Filename_0: small ? `${name}_0${parse(small.path).ext}` : '',
      Width: found.Width,
      Height: found.Height,
    }
    await moveIn(file, pathOf(folder, stored.Filename))
    if (small) await moveIn(small.path, pathOf(folder, stored.Filename_0))
    return stored
  } finally {
    await rm(work, { recursive: true, force: true })
  }
}

/** Readers of the file replaced read it to its end; after a crash the place holds one whole file. */
async function moveIn(file: string, place: string) {
  const handle = await open(file, 'r+')
  await handle.sync()
  await handle.close()
  await rename(file, place)
}
