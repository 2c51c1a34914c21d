import { mediaKinds } from '../../records/media'
import type { ServerContext } from '../db/context'
import type { Caller } from '../http/endpoint'
import { mediaUrl } from '../media/slots'
import { type Fields, newPicture } from './itemTree'

/*
 * A lesson's sound effects are the system's sounds, or its own, which came with a lesson file. No other record counts as
 * one, because any ID could otherwise reveal another user's private file.
 */

/** The suffixes of the fields for a right answer, a wrong answer and a page turn. */
export const soundEffects = ['c', 'f', 'p'] as const

/** Adds the URLs of their sound effects to lesson rows. */
export function addSoundEffects({ tables }: ServerContext, lessons: Fields[]) {
  const ids = new Set(lessons.flatMap((lesson) => soundEffects.map((effect) => Number(lesson[`Auid${effect}`]))))
  const sounds = new Map<unknown, (typeof tables.pictures)['blank']>(
    tables.pictures.where({ ID: [...ids] }).map((sound) => [sound.ID, sound]),
  )
  for (const lesson of lessons)
    for (const effect of soundEffects) {
      const sound = sounds.get(lesson[`Auid${effect}`])
      lesson[`Aufilename${effect}`] = sound && (sound.Sysid || sound.Lessonid === lesson.ID) ? mediaUrl(sound.Filename) : ''
    }
}

/** Returns the system's sound with this ID, if there is one. */
export function systemSound({ tables }: ServerContext, id: unknown) {
  const sound = tables.pictures.get(Number(id))
  return sound?.Sysid ? sound : undefined
}

/** Gives a new lesson the sound effects of `source`, which names their files. Those of the system are shared. */
export function copySoundEffects(context: ServerContext, user: Caller, source: Fields, Lessonid: number) {
  function soundFor(effect: string) {
    const Picfilename = source[`Aufilename${effect}`]
    const shared = systemSound(context, source[`Auid${effect}`])
    if (!Picfilename || shared?.Filename === Picfilename) return shared?.ID ?? 0
    const id = newPicture(context, user, '', { Pictitle: '音效', Pictype: mediaKinds.sound, Picfilename })
    context.tables.pictures.update(id, { Lessonid })
    return id
  }
  context.tables.lessons.update(Lessonid, { Auidc: soundFor('c'), Auidf: soundFor('f'), Auidp: soundFor('p') })
}
