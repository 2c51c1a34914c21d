import { pictureFolders } from '../../records/folders'
import { isPageLesson } from '../../records/lesson'
import { mediaKinds, type Picture } from '../../records/media'
import { mayChangePost } from '../access/posts'
import type { ServerContext } from '../db/context'
import { type Caller, type Call, done, type Endpoints, members, refuse, type Upload } from '../http/endpoint'
import { idsOf } from '../http/values'
import { anyMediaKind } from './files'
import { fillPictures, setPictureFile, storeFiles } from './records'
import { checkOwn } from '../access/media'

/** Megabytes that everybody but administrators may upload in one file. */
const largest = 10

/** The files that somebody sent, where he may send them. */
export function uploadedPaths({ user, files }: Call): string[] {
  if (!files.length) refuse('未获取到文件！')
  if (user.Role !== 1 && files.some((file) => file.size > largest * 2 ** 20)) refuse(`上传文件大小不能超过${largest}M！`)
  return files.map(({ path }) => path)
}

/** The name that a file came with, without its extension: the title of what is made of it. */
export const titleOfUpload = ({ name }: Upload) => name.replace(/^.*[\\/]/, '').replace(/\.[^.]*$/, '')

/** Where somebody may put new pictures: administrators anywhere, others among their own and into their posts. */
export function placeOf(context: ServerContext, user: Caller, wanted: Record<string, unknown>): Partial<Picture> {
  const [Tid, Sysid, Bbsid] = [wanted.tid, wanted.sysid, wanted.bbsid].map((id) => Number(id) || 0)
  const Userid = Number(wanted.userid) ? user.ID : 0
  if (user.Role === 1) return { Tid, Sysid, Bbsid, Userid }
  if (Bbsid && mayChangePost(context, user, Bbsid)) return { Tid: pictureFolders.bbspictreeID, Bbsid }
  return !Bbsid && Userid ? { Tid: pictureFolders.perpictreeID, Userid } : refuse('没有权限上传到这个目录！')
}

export const newPicture = ({ tables }: ServerContext, user: Caller, fields: Partial<Picture>) =>
  tables.pictures.insert({ ...fields, Cid: user.ID, Cdate: new Date().toISOString() })

/** The pictures that a request is meant for. IDs of lessons stand for the backgrounds of their pages. */
export function targetsOf({ tables }: ServerContext, ids: number[], islesson: unknown): number[] {
  if (Number(islesson) !== 1) return ids
  const lessons = tables.lessons.where({ ID: ids }).filter(({ Type }) => isPageLesson(Type))
  return tables.items.where({ Lid: lessons.map(({ ID }) => ID), Pid: 0 }).map(({ Picid }) => Picid)
}

/** Files for pictures that are there already, and for new ones. */
export function uploadEndpoints(context: ServerContext): Endpoints {
  const { tables } = context

  async function replace(call: Call, ids: readonly number[], accepted?: readonly number[]) {
    const targets = tables.pictures.ids({ ID: ids })
    if (!targets.length) refuse('没有找到图片！')
    checkOwn(context, 'picture', call.user, targets)
    await fillPictures(context, targets, uploadedPaths(call)[0]!, accepted)
    return done()
  }

  /** Every file becomes a record; with `replace` it takes the place of the one of the same name and kind. */
  function uploadAll(call: Call) {
    const { user, body, files } = call
    placeOf(context, user, body)
    return storeFiles(context, uploadedPaths(call), anyMediaKind, (stored) => {
      // Asked for again: a post may be gone by the time its files are ready.
      const place = placeOf(context, user, body)
      for (const [index, file] of stored.entries()) {
        const record = { ...place, Title: titleOfUpload(files[index]!) }
        const named = Number(body.replace) === 1 ? tables.pictures.where(record) : []
        const same = named.find(({ Type }) => !Type || Type === file.Type)
        setPictureFile(context, [same?.ID ?? newPicture(context, user, record)], file)
      }
      return done()
    })
  }

  return {
    'pic/uploadpicture': {
      roles: members,
      handler: (call) => replace(call, targetsOf(context, idsOf(call.body.ids), call.body.islesson)),
    },
    'pic/uploadpictures': { roles: members, handler: uploadAll },
    'pic/updatepic': { roles: members, handler: (call) => replace(call, idsOf(call.body.id), [mediaKinds.picture]) },
  }
}
