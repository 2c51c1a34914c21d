import { stat } from 'node:fs/promises'
import { extname } from 'node:path'
import { pictureFolders } from '../../records/folders'
import { isPictureOrVideo, mediaKinds, picinfo, type Picture } from '../../records/media'
import { roles } from '../../records/user'
import { editsMedium, checkEditsMedia, checkUsesMedia, isUsable, mayUseMedia, mediumOrRefuse } from '../access/media'
import { readablePostsSql } from '../access/posts'
import type { ServerContext } from '../db/context'
import { containing } from '../db/textSearch'
import { type Call, done, type Endpoints, everyone, members, refuse } from '../http/endpoint'
import { type Keys, number, text } from '../http/values'
import { mediaPath } from './files'
import { checkMove, lessonPicturesFolder } from './folders'
import { measure } from './inspect'
import { copyPicture, linkPicture, noFile, setPictureFile } from './records'
import { withUrls } from './slots'
import { type DestinationKey, destinationOf, insertPicture, targetPictures } from './uploads'

/** Selects a lesson's pictures: its own, and those of its pages, questions, elements and answers. */
const lessonPictureIDsSql = `SELECT value FROM lesson, json_each(json_array(Picid0, Picid1)) WHERE lesson.ID = @lid
  UNION SELECT value FROM item, json_each(json_array(Picid, Picid1)) WHERE Lid = @lid`

/** Copying into this many records takes about a second, during which all other requests wait. */
const maxCopyTargets = 5000

/** The endpoints for picture records, which also hold videos, system sounds and packages. */
export function pictureEndpoints(context: ServerContext): Endpoints {
  const { store, tables } = context

  /** Returns the matching records for a reply, with their files as URLs. */
  function list(condition: string, values: Record<string, unknown>, { title, seq }: Keys<'title' | 'seq'>) {
    const order = Number(seq) === 1 ? 'Seq DESC, ID DESC' : 'Seq, ID'
    const [isTitled, typed] = containing('Title', '@title', text(title))
    const sql = `SELECT * FROM picture WHERE (${condition}) AND ${isTitled} ORDER BY ${order}`
    return (store.db.prepare(sql).all({ ...values, title: typed }) as Picture[]).map(withUrls)
  }

  function getPictures({ user, body }: Call<Keys<DestinationKey | 'lid' | 'title' | 'seq'>>) {
    const [tid, sysid, bbsid, userid, lid] = [body.tid, body.sysid, body.bbsid, body.userid, body.lid].map(number)
    if (sysid) return list('Sysid = @sysid', { sysid }, body)
    if (bbsid) return list(`Bbsid = @bbsid AND @bbsid IN (${readablePostsSql})`, { bbsid, me: user.ID, role: user.Role }, body)
    if (userid) {
      const { perpictreeID: own, homepicsysID: backgrounds } = pictureFolders
      return list('Tid = @own AND @me AND Userid = @me OR Tid = @backgrounds', { own, backgrounds, me: user.ID }, body)
    }
    if (tid === lessonPicturesFolder) {
      const isAuthor = user.Role === roles.administrator || (user.ID && tables.lessons.get(lid!)?.Cid === user.ID)
      return isAuthor
        ? list(`Filename <> '' AND ID IN (${lessonPictureIDsSql})`, { lid }, body)
        : refuse('没有权限查看该课程的图片！')
    }
    const isVisible = `(@role = ${roles.administrator} OR ${isUsable('picture')})`
    return list(`Tid = @tid AND ${isVisible}`, { tid, role: user.Role, me: user.ID }, body)
  }

  /** Of a private picture it tells as little as of one that doesn't exist. */
  async function getInfo({ user, query }: Call<unknown, 'id'>) {
    const id = number(query.id)
    const picture = mayUseMedia(context, 'picture', user, [id]) ? tables.pictures.get(id) : undefined
    if (!picture?.Filename) return picinfo
    const main = mediaPath(context.folder, picture.Filename)
    const isMeasured = isPictureOrVideo(picture.Type)
    const thumbnail = picture.Filename_0 && (await measure(mediaPath(context.folder, picture.Filename_0)))
    return {
      ...picinfo,
      ...(isMeasured && (await measure(main))),
      Type: picture.Type,
      [picture.Type === mediaKinds.video ? 'Videoformat' : 'Pictureformat']: extname(main).slice(1),
      Size: Math.round((await stat(main)).size / 1024),
      ...(thumbnail && { Width_0: thumbnail.Width, Height_0: thumbnail.Height }),
    }
  }

  /** Only administrators move a record to another folder or give it another ID. */
  const update = (id0: number, { user, body: { title, seq, tid, id } }: Call<Keys<'title' | 'seq' | 'tid' | 'id'>, 'id0'>) =>
    store.transaction(() => {
      const isAdministrator = user.Role === roles.administrator
      if (isAdministrator) checkMove(context, 'picture', id0, tid)
      tables.pictures.update(id0, tables.pictures.changes(isAdministrator ? { title, seq, tid, id } : { title, seq }))
      if (isAdministrator && id && !tables.pictures.renumber(id0, Number(id))) refuse('这个ID已被使用！', 'ID')
      return done()
    })

  /** Lessons that have a sound of the system as an effect keep it as their own. */
  function leaveToLessons(sound: Picture) {
    for (const effect of ['Auidc', 'Auidf', 'Auidp'] as const)
      for (const Lessonid of tables.lessons.ids({ [effect]: sound.ID })) {
        const own = { ...sound, ID: 0, Tid: pictureFolders.perlspictreeID, Sysid: 0, Lessonid }
        tables.lessons.update(Lessonid, { [effect]: tables.pictures.insert(own) })
      }
  }

  /** A slot's record is emptied, not deleted, so that the slot stays usable. */
  const remove = (id: number) =>
    store.transaction(() => {
      const picture = tables.pictures.get(id)!
      if (picture.Sysid) leaveToLessons(picture)
      if (store.owned('picture', [id]).size) setPictureFile(context, [id], noFile)
      else tables.pictures.remove([id])
      return done()
    })

  /** Returns a handler that copies or links one picture into others. The target 0 stands for a new record. */
  const copyHandler =
    (copyOrLink: typeof copyPicture) =>
    ({ user, body, query }: Call<unknown, DestinationKey | 'sourceid' | 'islesson'>) => {
      const { ID, Title } = mediumOrRefuse(context, 'picture', query.sourceid)
      const ids = [body].flat().map(Number)
      if (ids.length > maxCopyTargets) refuse(`一次最多拷贝到${maxCopyTargets}个图片！`)
      const targets = targetPictures(context, ids, query.islesson)
      if (!targets.length) refuse('没有找到图片！')
      checkUsesMedia(context, 'picture', user, [ID])
      checkEditsMedia(context, 'picture', user, targets)
      store.transaction(() => {
        for (const target of targets)
          copyOrLink(context, ID, target || insertPicture(context, user, { ...destinationOf(context, user, query), Title }))
      })
      return done()
    }

  return {
    'pic/getpictures': { roles: everyone, handler: getPictures },
    'pic/getpicinfo': { roles: members, handler: getInfo },
    'pic/getlinks': {
      roles: members,
      handler: ({ user, query }: Call<unknown, 'id'>) => {
        const id = number(query.id) || -1
        return mayUseMedia(context, 'picture', user, [id]) ? tables.pictures.ids({ Linkid: id }).length : 0
      },
    },
    'pic/updatepicture': editsMedium(context, 'picture', ({ query }) => query.id0, update),
    'pic/deletepicture': editsMedium(context, 'picture', ({ body }: Call<Keys<'id'>>) => body.id, remove),
    'pic/copypicture': { roles: members, handler: copyHandler(copyPicture) },
    'pic/linkpicture': { roles: members, handler: copyHandler(linkPicture) },
  }
}
