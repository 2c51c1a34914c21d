import type { FileLesson } from '../../records/lessonFile'
import { sysNodes } from '../../records/sys'
import { getPictures } from '../core/api/pic'
import { withSpinner } from '../core/api/http'
import { fetchFile } from '../core/files/content'
import { refuse } from './store'

/** A lesson's sound effects by the suffix of their fields, and the rows of the system table that have those to choose from. */
const soundEffects = { c: sysNodes.rightSounds, f: sysNodes.wrongSounds, p: sysNodes.turnSounds } as const

/** Returns the fields of the sound effects that a form has changed: what it has chosen from the server's is embedded. */
export async function changedSoundEffects(
  lesson: FileLesson,
  body: Partial<Record<`auid${keyof typeof soundEffects}`, unknown>>,
): Promise<Partial<FileLesson>> {
  const fields: Partial<FileLesson> = {}
  for (const slot of ['c', 'f', 'p'] as const) {
    const chosen = Number(body[`auid${slot}`] ?? lesson[`Auid${slot}`])
    if (chosen === lesson[`Auid${slot}`]) continue
    const sounds = chosen ? await getPictures({ sysid: soundEffects[slot] }) : []
    const sound = sounds.find(({ ID }) => ID === chosen)
    if (chosen && !sound) refuse('音效不存在！')
    fields[`Aufilecontent${slot}`] = sound ? URL.createObjectURL(await withSpinner(fetchFile(sound.Filename))) : ''
    fields[`Aufilename${slot}`] = sound ? `temp${slot}.mp3` : ''
  }
  return fields
}
