import { createHash, randomBytes } from 'node:crypto'
import { createReadStream, existsSync, renameSync } from 'node:fs'
import { mkdir, open, rename, rm, stat, writeFile } from 'node:fs/promises'
import { basename, extname, join } from 'node:path'
import { mediaKinds } from '../../records/media'
import type { ServerContext } from '../db/context'
import { Refusal, refuse } from '../http/endpoint'
import { takeSpace } from '../http/freeSpace'
import { inWorkFolder } from '../services/workFolder'
import { inspectFile } from './inspect'
import { removePosition } from './position'
import { makeThumbnail } from './thumbnail'

/** The fields of a picture record that describe its file. */
export interface StoredFile {
  /** see `mediaKinds` */
  Type: number
  Filename: string
  /** the thumbnail, if there is one */
  Type_0: number
  Filename_0: string
  /** pixels */
  Width: number
  Height: number
}

/** The content of a file, or the path of one in the data folder, which is moved when it is stored. */
export type FileSource = string | Uint8Array

export const anyMediaKind = Object.values(mediaKinds).filter((kind) => kind !== mediaKinds.none)

/** A proxy may serve the media itself; the data folder above keeps everybody else out. */
export const mediaFolderMode = 0o755
export const mediaFolder = (folder: string) => join(folder, 'Pictures')
/** Returns the path of a stored file. No filename can lead out of the media folder. */
export const mediaPath = (folder: string, filename: string) => join(mediaFolder(folder), basename(filename))

export const deleteFile = (folder: string, filename: string) =>
  void rm(mediaPath(folder, filename), { force: true }).catch(console.error)

/** Media files are served without credentials, so their names must be impossible to guess. */
export const newName = () => randomBytes(12).toString('hex')

/** The name of a stored file begins with this many digits, which are the same for equal content. The rest is secret. */
const contentDigits = 32

async function digestOf(file: string) {
  const hash = createHash('sha256')
  for await (const bytes of createReadStream(file)) hash.update(bytes as Buffer)
  return hash.digest('hex').slice(0, contentDigits)
}

/** Returns how the name of a file begins that holds this text. */
export const digestOfText = (text: string) => createHash('sha256').update(text).digest('hex').slice(0, contentDigits)

/**
 * Returns newly stored files under the names that equal content has already, so that it is kept once. Until records have these
 * names, they are held, because a file goes as soon as no record names it.
 */
export function shareContent({ store, folder }: ServerContext, stored: readonly StoredFile[]): StoredFile[] {
  const names = new Map<string, string>()
  function shared(filename: string) {
    const [content, ending] = [filename.slice(0, contentDigits), filename.slice(contentDigits + newName().length)]
    const isEqual = (name: string) => name.slice(-ending.length) === ending && name.length === filename.length
    const existing = () => store.namedFiles(content).find((name) => isEqual(name) && existsSync(mediaPath(folder, name)))
    if (filename && !names.has(content + ending)) names.set(content + ending, existing() ?? filename)
    return names.get(content + ending) ?? ''
  }
  return stored.map((file) => ({ ...file, Filename: shared(file.Filename), Filename_0: shared(file.Filename_0) }))
}

/**
 * Stores a file and its thumbnail in the media folder, and refuses one whose content is not of an accepted kind.
 * The name is always new: a file never changes under its name, so browsers keep it for good.
 */
export const storeFile = (
  context: ServerContext,
  source: FileSource,
  acceptedKinds: readonly number[] = anyMediaKind,
): Promise<StoredFile> =>
  inWorkFolder(context.folder, async (workFolder) => {
    const { folder } = context
    const file = join(workFolder, 'file')
    await (typeof source === 'string' ? rename(source, file) : writeFile(file, source))
    takeSpace(context, (await stat(file)).size, 'besides')
    const info = await inspectFile(file)
    if (!info || !acceptedKinds.includes(info.Type)) refuse('上传文件格式错误！')
    await removePosition(file, info)
    const thumbnail = await makeThumbnail(file, info, workFolder).catch((error: unknown) => {
      if (error instanceof Refusal) throw error
      refuse('文件已损坏，无法读取！')
    })
    await mkdir(mediaFolder(folder), { recursive: true })
    for (const path of thumbnail ? [file, thumbnail.path] : [file]) await flushToDisk(path)
    const name = (await digestOf(file)) + newName()
    const Filename = `${name}.${info.extension}`
    const Filename_0 = thumbnail ? `${name}_0${extname(thumbnail.path)}` : ''
    renameSync(file, mediaPath(folder, Filename))
    if (thumbnail)
      await rename(thumbnail.path, mediaPath(folder, Filename_0)).catch((error: unknown) => {
        deleteFile(folder, Filename)
        throw error
      })
    return {
      Type: info.Type,
      Filename,
      Type_0: thumbnail?.Type ?? mediaKinds.none,
      Filename_0,
      Width: info.Width,
      Height: info.Height,
    }
  })

/** Stores content of the server's own making, whole or not at all, and returns its filename, which begins with `digest`. */
export const storeContent = (
  { folder }: ServerContext,
  content: string | Uint8Array,
  extension: string,
  mode = 0o644,
  digest = '',
) =>
  inWorkFolder(folder, async (workFolder) => {
    const file = join(workFolder, 'content')
    await writeFile(file, content, { mode, flush: true })
    const Filename = digest + newName() + extension
    renameSync(file, mediaPath(folder, Filename))
    return Filename
  })

/** A file is flushed before it is moved, so that no record names a file that a crash has cut short. */
async function flushToDisk(file: string) {
  const handle = await open(file, 'r+')
  await handle.sync()
  await handle.close()
}
