import { closeSync, openSync, readSync } from 'node:fs'
import type { Audio } from '../../records/media'
import type { ServerContext } from '../db/context'
import { mediaPath } from '../media/files'
import { speechFile } from './media'

/** Where the sound of an MP3 file begins that ffmpeg has written to a pipe. */
const firstFrame = 45
/** The head of a frame of 64 kbit/s and 22,050 Hz in one channel, as the built-in voices speak and hardly anybody records. */
const spokenFrame = 'fff380'

function isSpoken(file: string) {
  let handle: number | undefined
  try {
    handle = openSync(file, 'r')
    const head = Buffer.alloc(3)
    readSync(handle, head, 0, head.length, firstFrame)
    return head.toString('hex') === spokenFrame
  } catch {
    return false // A file that is missing was not spoken.
  } finally {
    if (handle !== undefined) closeSync(handle)
  }
}

/** Earlier versions didn't note which sounds they had synthesised, and every other is replaced only after a question. */
export function noteSpokenSounds({ store, folder, tables }: ServerContext) {
  const sql = `SELECT ID, Txt, Filename FROM audio WHERE Written = '' AND Txt <> '' AND Filename LIKE '%.mp3'`
  for (const { ID, Txt, Filename } of store.db.prepare(sql).all() as Pick<Audio, 'ID' | 'Txt' | 'Filename'>[])
    if (Filename === speechFile(Txt) || isSpoken(mediaPath(folder, Filename))) tables.audios.update(ID, { Written: Txt })
}
