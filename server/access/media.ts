import { audioFolders, pictureFolders, voiceSamples } from '../../records/folders'
import type { Audio, Picture } from '../../records/media'
import type { ServerContext } from '../db/context'
import { type Caller, type Call, type Endpoint, members, refuse } from '../http/endpoint'
import { ownPosts } from './posts'

/** Folders with what belongs to people, posts and lessons: everybody but administrators sees only his own records there. */
const closedFolders = {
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
export type Trees = keyof typeof closedFolders

/** Selects the closed folders with all the folders in them. */
export const closed = (tree: Trees) =>
  `WITH RECURSIVE closed(ID) AS (SELECT value FROM json_each('${JSON.stringify(closedFolders[tree])}')
  UNION SELECT t.ID FROM "${tree}" t JOIN closed ON t.Pid = closed.ID) SELECT ID FROM closed`

/** Slots of a user's own records. Those of a page belong to the lesson's author, whoever made the page. */
const ownSlots = {
  picture: `SELECT value FROM user, json_each(json_array(Picid, Aipicid)) WHERE @me IN (user.ID, Pid)
    UNION SELECT value FROM lesson, json_each(json_array(Picid0, Picid1)) WHERE Cid = @me
    UNION SELECT value FROM lesson l JOIN item i ON i.Lid = l.ID, json_each(json_array(i.Picid, i.Picid1, i.Vtid)) WHERE l.Cid = @me
    UNION SELECT ID FROM picture WHERE Bbsid IN (${ownPosts})`,
  audio: 'SELECT value FROM lesson l JOIN item i ON i.Lid = l.ID, json_each(json_array(i.Auid, i.Auid0)) WHERE l.Cid = @me',
}
export type Media = keyof typeof ownSlots

const own = (media: Media) => `@me IN (Cid, Userid) OR ID IN (${ownSlots[media]})`
const open = { picture: `Tid NOT IN (${closed('pictree')})`, audio: `Tid NOT IN (${closed('autree')})` }

/** Refuses where somebody who is no administrator asks for a record that doesn't meet the condition. */
function check({ store }: ServerContext, media: Media, user: Caller, ids: readonly number[], condition: string, msg: string) {
  if (user.Role === 1) return
  const sql = `SELECT 1 FROM "${media}" WHERE ID IN (SELECT value FROM json_each(@ids)) AND NOT (${condition})`
  if (store.db.prepare(sql).get({ me: user.ID, ids: JSON.stringify(ids) })) refuse(msg)
}

/** Records are changed by who made them, by the author of the lesson that shows them, and by administrators. */
export const checkOwn = (context: ServerContext, media: Media, user: Caller, ids: readonly number[]) =>
  check(context, media, user, ids, own(media), media === 'picture' ? '没有权限修改这张图片！' : '没有权限修改这个语音！')

/** Everybody may copy what is his own and what lies in open folders. */
export const checkUsable = (context: ServerContext, media: Media, user: Caller, ids: readonly number[]) =>
  check(context, media, user, ids, `${open[media]} OR ${own(media)}`, '没有权限使用这个文件！')

export const recordOf = <M extends Media>(
  { tables }: ServerContext,
  media: M,
  id: unknown,
): M extends 'picture' ? Picture : Audio =>
  ((media === 'picture' ? tables.pictures : tables.audios).get(Number(id)) as never) ??
  refuse(media === 'picture' ? '没有找到图片！' : '没有找到语音！')

/** An endpoint that changes one record, for those who may. `idIn` sees the keys that the handler's `Call` names. */
export const editsMedium = <C extends Call>(
  context: ServerContext,
  media: Media,
  idIn: (call: C) => unknown,
  handler: (id: number, call: C) => unknown,
  roles = members,
): Endpoint => ({
  roles,
  handler: (call: C) => {
    const { ID } = recordOf(context, media, idIn(call))
    checkOwn(context, media, call.user, [ID])
    return handler(ID, call)
  },
})
