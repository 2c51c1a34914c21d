// Permissions on pictures and audios: who may see, copy and change them.
import { rightTypes } from '../../records/authorize'
import { audioFolders, pictureFolders, voiceSamples } from '../../records/folders'
import type { Audio, Picture } from '../../records/media'
import { roles } from '../../records/user'
import type { ServerContext } from '../db/context'
import { type Caller, type Call, type Endpoint, members, refuse } from '../http/endpoint'
import { isAllowed, isForbidden } from './grants'
import { ownPostsSql } from './posts'

/** The folders for the media of people, posts and lessons. Except for administrators, a user sees only his own records there. */
const privateFolders = {
  pictree: [
    pictureFolders.bbspictreeID,
    pictureFolders.perpictreeID,
    pictureFolders.perptpictreeID,
    pictureFolders.boardpictreeID,
    pictureFolders.syslspictreeID,
    pictureFolders.perlspictreeID,
    pictureFolders.sysctpictreeID,
    pictureFolders.perctpictreeID,
  ],
  autree: [
    audioFolders.syslsautreeID,
    audioFolders.perlsautreeID,
    audioFolders.perautreeID,
    audioFolders.testautreeID,
    audioFolders.offlineautreeID,
    voiceSamples,
  ],
}
export type MediaTree = keyof typeof privateFolders

/** Selects the private folders with all their subfolders. */
export const privateFoldersSql = (tree: MediaTree) =>
  `WITH RECURSIVE folder(ID) AS (SELECT value FROM json_each('${JSON.stringify(privateFolders[tree])}')
  UNION SELECT t.ID FROM "${tree}" t JOIN folder ON t.Pid = folder.ID) SELECT ID FROM folder`

/** Selects the media of the lessons `l` that meet a condition: those in their slots and their pages', and their own sound effects. */
const lessonSlots = {
  picture: (condition: string) => `SELECT value FROM lesson l, json_each(json_array(Picid0, Picid1)) WHERE ${condition}
    UNION SELECT value FROM lesson l CROSS JOIN item i ON i.Lid = l.ID, json_each(json_array(i.Picid, i.Picid1, i.Vtid)) WHERE ${condition}
    UNION SELECT effect.ID FROM lesson l CROSS JOIN picture effect ON effect.Lessonid = l.ID WHERE ${condition}`,
  audio: (condition: string) =>
    `SELECT value FROM lesson l CROSS JOIN item i ON i.Lid = l.ID, json_each(json_array(i.Auid, i.Auid0)) WHERE ${condition}`,
}
const isOwnLesson = `(l.Cid = @me OR ${isAllowed('@me', rightTypes.change)})`

/** Selects the media in the slots of `@me`'s records. Those of a page belong to the lesson's author, whoever made the page. */
const ownSlots = {
  picture: `SELECT value FROM user, json_each(json_array(Picid, Aipicid)) WHERE @me IN (user.ID, Pid)
    UNION ${lessonSlots.picture(isOwnLesson)}
    UNION SELECT ID FROM picture WHERE Bbsid IN (${ownPostsSql})`,
  audio: lessonSlots.audio(isOwnLesson),
}
export type MediaTable = keyof typeof ownSlots

/** The condition that a medium belongs to a lesson or a post. Whoever made it then has no rights of his own to it. */
const isPartOfRecord = {
  picture: `Bbsid OR Lessonid OR EXISTS (SELECT 1 FROM lesson WHERE Picid0 = picture.ID OR Picid1 = picture.ID)
    OR EXISTS (SELECT 1 FROM item WHERE Picid = picture.ID OR Picid1 = picture.ID OR Vtid = picture.ID)`,
  audio: 'Alterid OR EXISTS (SELECT 1 FROM item WHERE Auid = audio.ID OR Auid0 = audio.ID)',
}
/** A sound in another voice belongs to the slot that it replaces. */
const slotID = { picture: 'ID', audio: 'iif(Alterid, Alterid, ID)' }

const isOwn = (media: MediaTable) => `(@me AND (${slotID[media]} IN (${ownSlots[media]})
  OR @me = iif(Userid, Userid, Cid) AND NOT (${isPartOfRecord[media]})))`
/** The media of a lesson that `@me` is forbidden to change are locked with it. */
const isEditable = (media: MediaTable) =>
  `${isOwn(media)} AND ${slotID[media]} NOT IN (${lessonSlots[media](isForbidden('@me', rightTypes.change))})`
const isInPublicFolder = {
  picture: `Tid NOT IN (${privateFoldersSql('pictree')})`,
  audio: `Tid NOT IN (${privateFoldersSql('autree')})`,
}

/** The condition that `@me` may see and copy a medium: his own, and those in public folders. Administrators may use all. */
export const isUsable = (media: MediaTable) => `(${isInPublicFolder[media]} OR ${isOwn(media)})`

/** Returns whether the records all meet the SQL condition. Administrators always pass. */
function allMeet({ store }: ServerContext, media: MediaTable, user: Caller, ids: readonly number[], condition: string) {
  const sql = `SELECT 1 FROM "${media}" WHERE ID IN (SELECT value FROM json_each(@ids)) AND NOT (${condition})`
  return user.Role === roles.administrator || !store.db.prepare(sql).get({ me: user.ID, ids: JSON.stringify(ids) })
}

/** A medium is changed by its creator, or by the author of the lesson that it belongs to, and by administrators. */
export function checkEditsMedia(context: ServerContext, media: MediaTable, user: Caller, ids: readonly number[]) {
  if (!allMeet(context, media, user, ids, isEditable(media)))
    refuse(media === 'picture' ? '没有权限修改这张图片！' : '没有权限修改这个语音！')
}

export const mayUseMedia = (context: ServerContext, media: MediaTable, user: Caller, ids: readonly number[]) =>
  allMeet(context, media, user, ids, isUsable(media))

export function checkUsesMedia(context: ServerContext, media: MediaTable, user: Caller, ids: readonly number[]) {
  if (!mayUseMedia(context, media, user, ids)) refuse('没有权限使用这个文件！')
}

/** Returns a picture or audio; refuses if there is none with this ID. */
export const mediumOrRefuse = <M extends MediaTable>(
  { tables }: ServerContext,
  media: M,
  id: unknown,
): M extends 'picture' ? Picture : Audio =>
  ((media === 'picture' ? tables.pictures : tables.audios).get(Number(id)) as never) ??
  refuse(media === 'picture' ? '没有找到图片！' : '没有找到语音！')

/** An endpoint that changes one record, for those who may. `idIn` sees the keys that the handler's `Call` names. */
export const editsMedium = <C extends Call>(
  context: ServerContext,
  media: MediaTable,
  idIn: (call: C) => unknown,
  handler: (id: number, call: C) => unknown,
  admitted = members,
): Endpoint => ({
  roles: admitted,
  handler: (call: C) => {
    const { ID } = mediumOrRefuse(context, media, idIn(call))
    checkEditsMedia(context, media, call.user, [ID])
    return handler(ID, call)
  },
})
