import { type Cartoon, type cartoon, cartoonSlots } from '../../records/cartoon'
import { pictureFolders } from '../../records/folders'
import { roles } from '../../records/user'
import type { ServerContext } from '../db/context'
import type { Caller } from '../http/endpoint'
import { type Fields, newPicture } from '../lessons/itemTree'
import { addPictureSlots } from '../media/slots'

type Scene = typeof cartoon

/** The fields that a scene's dialog and a scene file set. */
export const sceneProperties = ['Title', 'Feeid', 'Offline', 'Seq', 'Content'] as const

/** Inserts a scene with a picture record for each slot, and returns its ID. The slots' files are taken from `media`. */
export function newScene(context: ServerContext, user: Caller, fields: Partial<Scene>, media: Fields = {}) {
  const folder = user.Role === roles.administrator ? pictureFolders.sysctpictreeID : pictureFolders.perctpictreeID
  const slots = Object.fromEntries(cartoonSlots.map((slot) => [`Picid${slot}`, newPicture(context, user, slot, media, folder)]))
  return context.tables.cartoons.insert({ ...fields, ...slots, Cid: user.ID, Cdate: new Date().toISOString() })
}

/** Adds the fields of their slots to scenes. Unlike in other records, a slot's sizes have no prefix here. */
export function scenesForReply(context: ServerContext, scenes: Scene[]): Cartoon[] {
  const rename = (field: string) => field.replace('Picwidth', 'Width').replace('Picheight', 'Height')
  return addPictureSlots(context, scenes, cartoonSlots).map(
    (scene) => Object.fromEntries(Object.entries(scene).map(([field, value]) => [rename(field), value])) as Cartoon,
  )
}
