// Long texts that only their readers may get, such as what children said and wrote. They are gzipped files of the media folder.
import { renameSync } from 'node:fs'
import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { gunzip, gzip } from 'node:zlib'
import type { ServerContext } from '../db/context'
import { inWorkFolder } from '../services/workFolder'
import { flushToDisk, mediaPath, newName } from './files'

const extension = '.private'

/** These files are never served, whoever knows their names. */
export const isPrivate = (filename: string) => filename.toLowerCase().endsWith(extension)

/** A proxy that serves the media folder itself can't read them. */
const mode = 0o600

/** Stores a text and returns the name of its file. */
export const storeText = ({ folder }: ServerContext, text: string | Buffer): Promise<string> =>
  inWorkFolder(folder, async (workFolder) => {
    const file = join(workFolder, 'text')
    await writeFile(file, await promisify<string | Buffer, object, Buffer>(gzip)(text, { level: 1 }), { mode })
    await flushToDisk(file)
    const Filename = newName() + extension
    renameSync(file, mediaPath(folder, Filename))
    return Filename
  })

export const readText = async ({ folder }: ServerContext, filename: string) =>
  (await promisify<Buffer, Buffer>(gunzip)(await readFile(mediaPath(folder, filename)))).toString()
