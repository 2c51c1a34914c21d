import { audioFolders, pictureFolders } from '../../records/folders'
import { isPageLesson } from '../../records/lesson'
import type { Picture } from '../../records/media'
import type { House } from '../app'
import { type Asker, type Call, refused } from '../endpoint'

/** Recordings that cloned voices learn from. */
export const timbreFolder = 20
/** Stands for a lesson's own pictures in the folder tree. */
export const lessonFolder = -2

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
    timbreFolder,
  ],
}
export type Trees = keyof typeof closedFolders

/** Selects the closed folders with all the folders in them. */
export const closed = (tree: Trees) =>
  `WITH RECURSIVE closed(ID) AS (SELECT value FROM json_each('${JSON.stringify(closedFolders[tree])}')
  UNION SELECT t.ID FROM "${tree}" t JOIN closed ON t.Pid = closed.ID) SELECT ID FROM closed`

/** Slots of a user's own records. Those of a page belong to the lesson's author, whoever made the page. */
const ownSlots = {
  picture: `SELECT Picid FROM user WHERE @me IN (ID, Pid) UNION ALL SELECT Aipicid FROM user WHERE @me IN (ID, Pid)
    UNION ALL SELECT Picid0 FROM lesson WHERE Cid = @me UNION ALL SELECT Picid1 FROM lesson WHERE Cid = @me
    UNION ALL SELECT value FROM lesson l JOIN item i ON i.Lid = l.ID, json_each(json_array(i.Picid, i.Picid1, i.Vtid)) WHERE l.Cid = @me`,
  audio: `SELECT value FROM lesson l JOIN item i ON i.Lid = l.ID, json_each(json_array(i.Auid, i.Auid0)) WHERE l.Cid = @me`,
}
export type Media = keyof typeof ownSlots

const all = (house: House, media: Media, user: Asker, ids: readonly number[], test: string) =>
  user.Role === 1 ||
  !house.store.db
    .prepare(`SELECT 1 FROM "${media}" m WHERE ID IN (SELECT value FROM json_each(@ids)) AND NOT (${test})`)
    .get({ me: user.ID, ids: JSON.stringify(ids) })

const own = (media: Media) => `@me IN (m.Cid, m.Userid) OR m.ID IN (${ownSlots[media]})`

/** Records of the media library are changed by who made them, by the author of the lesson that shows them, and by administrators. */
export const mayChange = (house: House, media: Media, user: Asker, ids: readonly number[]) =>
  all(house, media, user, ids, own(media))

const missing = { picture: '没有找到图片！', audio: '没有找到语音！' }
export const foreign = { picture: '没有权限修改这张图片！', audio: '没有权限修改这个语音！' }

/** The answer to a request that changes one record: for those only who may. */
export const changing =
  (house: House, media: Media, idIn: (call: Call) => unknown, answer: (id: number, call: Call) => unknown) => (call: Call) => {
    const id = Number(idIn(call))
    const { pictures, audios } = house.tables
    if (!(media === 'picture' ? pictures : audios).get(id)) return refused(missing[media])
    return mayChange(house, media, call.user, [id]) ? answer(id, call) : refused(foreign[media])
  }

/** Whose file may be copied: one's own, and what lies in open folders. */
export const mayUse = (house: House, media: Media, user: Asker, ids: readonly number[]) =>
  all(house, media, user, ids, `m.Tid NOT IN (${closed(media === 'picture' ? 'pictree' : 'autree')}) OR ${own(media)}`)

/** Where somebody may put new pictures: administrators anywhere, others among their own and into their posts. */
export function placeOf({ tables }: House, user: Asker, wanted: Record<string, unknown>): Partial<Picture> | undefined {
  const [Tid, Sysid, Bbsid] = [wanted.tid, wanted.sysid, wanted.bbsid].map((id) => Number(id) || 0)
  const Userid = Number(wanted.userid) ? user.ID : 0
  if (user.Role === 1) return { Tid, Sysid, Bbsid, Userid }
  if (Bbsid) return tables.bbss.get(Bbsid)?.Cid === user.ID ? { Tid: pictureFolders.bbspictreeID, Bbsid } : undefined
  return Userid ? { Tid: pictureFolders.perpictreeID, Userid } : undefined
}

export const newPicture = ({ tables }: House, user: Asker, fields: Partial<Picture>) =>
  tables.pictures.insert({ ...fields, Cid: user.ID, Cdate: new Date().toISOString() })

/** IDs as a request brings them: a list, or a text with commas. */
export const idsOf = (value: unknown): number[] =>
  (Array.isArray(value) ? value : String(value ?? '').split(','))
    .map((id) => (id === '' ? NaN : Number(id)))
    .filter((id) => Number.isSafeInteger(id) && id >= 0)

/** The pictures that a request is meant for. IDs of lessons stand for the backgrounds of their pages. */
export function targetsOf({ tables }: House, ids: number[], islesson: unknown) {
  if (Number(islesson) !== 1) return ids
  const lessons = tables.lessons.where({ ID: ids }).filter(({ Type }) => isPageLesson(Type))
  return tables.items.where({ Lid: lessons.map(({ ID }) => ID), Pid: 0 }).map(({ Picid }) => Picid)
}
