import { pictureFolders } from '../../records/folders'
import { isPageLesson } from '../../records/lesson'
import { maxUploadMegabytes } from '../../records/limits'
import { mediaKinds, type Picture } from '../../records/media'
import { roles } from '../../records/user'
import { checkEditsMedia } from '../access/media'
import { mayChangePost } from '../access/posts'
import type { ServerContext } from '../db/context'
import { type Caller, type Call, done, type Endpoints, members, refuse, type Upload } from '../http/endpoint'
import { idsOf, type Keys, number } from '../http/values'
import { anyMediaKind, type StoredFile } from './files'
import { replacePictureFile, setPictureFile, storeFiles } from './records'

/** Returns the paths of the uploaded files. Refuses a request that has none, or one that is too large. */
export function uploadedPaths({ user, files }: Call): string[] {
  if (!files.length) refuse('未获取到文件！')
  if (user.Role !== roles.administrator && files.some((file) => file.size > maxUploadMegabytes * 2 ** 20))
    refuse(`上传文件大小不能超过${maxUploadMegabytes}M！`)
  return files.map(({ path }) => path)
}

/** Stores the uploaded files as `storeFiles` does. Where there are several, a refusal names the file. */
export function storeUploads<T>(
  context: ServerContext,
  call: Call,
  acceptedKinds: readonly number[],
  createRecords: (stored: StoredFile[]) => T,
) {
  const names = call.files.length > 1 ? call.files.map(({ name }) => name) : []
  return storeFiles(context, uploadedPaths(call), acceptedKinds, createRecords, names)
}

/** Returns an upload's original name without its extension, as the title for its record. */
export const titleOfUpload = ({ name }: Upload) => name.replace(/^.*[\\/]/, '').replace(/\.[^.]*$/, '')

/** The keys with which a request says where new pictures go. */
export type DestinationKey = 'tid' | 'sysid' | 'bbsid' | 'userid'

/**
 * Returns the fields that say where a new picture goes. Administrators choose freely; others may upload only to their own
 * pictures and to their posts.
 */
export function destinationOf(context: ServerContext, user: Caller, requested: Keys<DestinationKey>): Partial<Picture> {
  const [Tid, Sysid, Bbsid] = [requested.tid, requested.sysid, requested.bbsid].map(number)
  const Userid = Number(requested.userid) ? user.ID : 0
  if (user.Role === roles.administrator) return { Tid, Sysid, Bbsid, Userid }
  if (Bbsid && mayChangePost(context, user, Bbsid)) return { Tid: pictureFolders.bbspictreeID, Bbsid }
  return !Bbsid && Userid ? { Tid: pictureFolders.perpictreeID, Userid } : refuse('没有权限上传到这个目录！')
}

export const insertPicture = ({ tables }: ServerContext, user: Caller, fields: Partial<Picture>) =>
  tables.pictures.insert({ ...fields, Cid: user.ID, Cdate: new Date().toISOString() })

/** Returns the IDs of the pictures that a request targets. With `islesson` it names lessons and means their page backgrounds. */
export function targetPictures({ tables }: ServerContext, ids: number[], islesson: unknown): number[] {
  if (Number(islesson) !== 1) return ids
  const lessons = tables.lessons.where({ ID: ids }).filter(({ Type }) => isPageLesson(Type))
  return tables.items.where({ Lid: lessons.map(({ ID }) => ID), Pid: 0 }).map(({ Picid }) => Picid)
}

/** The endpoints that upload files, into existing picture records or new ones. */
export function uploadEndpoints(context: ServerContext): Endpoints {
  const { tables } = context

  async function replace(call: Call, ids: readonly number[], acceptedKinds?: readonly number[]) {
    const targets = tables.pictures.ids({ ID: ids })
    if (!targets.length) refuse('没有找到图片！')
    checkEditsMedia(context, 'picture', call.user, targets)
    await replacePictureFile(context, targets, uploadedPaths(call)[0]!, acceptedKinds)
    return done()
  }

  /** Creates a record for every file. With `replace`, a record of the same title and kind gets the file instead. */
  function uploadAll(call: Call<Keys<DestinationKey | 'replace'>>) {
    const { user, body, files } = call
    destinationOf(context, user, body)
    return storeUploads(context, call, anyMediaKind, (stored) => {
      // The permission is checked again, because the post may have been deleted while the files were stored.
      const destination = destinationOf(context, user, body)
      for (const [index, file] of stored.entries()) {
        const record = { ...destination, Title: titleOfUpload(files[index]!) }
        const sameTitle = Number(body.replace) === 1 ? tables.pictures.where(record) : []
        const existing = sameTitle.find(({ Type }) => !Type || Type === file.Type)
        setPictureFile(context, [existing?.ID ?? insertPicture(context, user, record)], file)
      }
      return done()
    })
  }

  return {
    'pic/uploadpicture': {
      roles: members,
      handler: (call: Call<Keys<'ids' | 'islesson'>>) =>
        replace(call, targetPictures(context, idsOf(call.body.ids), call.body.islesson)),
    },
    'pic/uploadpictures': { roles: members, handler: uploadAll },
    'pic/updatepic': {
      roles: members,
      handler: (call: Call<Keys<'id'>>) => replace(call, idsOf(call.body.id), [mediaKinds.picture]),
    },
  }
}
