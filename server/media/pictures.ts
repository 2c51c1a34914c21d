import { stat } from 'node:fs/promises'
import { extname } from 'node:path'
import { pictureFolders } from '../../records/folders'
import { mediaKinds, picinfo, type Picture } from '../../records/media'
import { readablePosts } from '../access/posts'
import type { ServerContext } from '../db/context'
import { type Call, done, type Endpoints, everyone, members, refuse } from '../http/endpoint'
import { mediaUrl } from './slots'
import { mediaPath } from './files'
import { lessonFolder } from './folders'
import { measure } from './kinds'
import { copyPicture, emptyPictures, linkPicture, ownerOf, removePictures } from './records'
import { forget, inSlots, renumber } from './references'
import { newPicture, placeOf, targetsOf } from './uploads'
import { editsMedium, checkOwn, checkUsable, closed, recordOf } from '../access/media'

/** The pictures of a lesson: its own, and those of its pages, questions, elements and answers. */
const ofLesson = `SELECT value FROM lesson, json_each(json_array(Picid0, Picid1)) WHERE lesson.ID = @lid
  UNION SELECT value FROM item, json_each(json_array(Picid, Picid1)) WHERE Lid = @lid`

/** Records that one request fills: it takes a second, while everybody else waits. */
const mostTargets = 5000

/** The records of pictures and videos, and of what is kept beside them. */
export function pictureEndpoints(context: ServerContext): Endpoints {
  const { store, tables } = context

  /** Records as replies carry them: a reference shows the file that it refers to. */
  function list(condition: string, values: Record<string, unknown>, { title, seq }: { title?: unknown; seq?: unknown }) {
    const order = Number(seq) === 1 ? 'p.Seq DESC, p.ID DESC' : 'p.Seq, p.ID'
    const sql = `SELECT p.*, f.Type, f.Filename, f.Type_0, f.Filename_0, f.Width, f.Height
      FROM picture p JOIN picture f ON f.ID = iif(p.Linkid, p.Linkid, p.ID)
      WHERE (${condition}) AND instr(p.Title, @title) ORDER BY ${order}`
    const rows = store.db.prepare(sql).all({ ...values, title: String(title ?? '') }) as Picture[]
    return rows.map((row) => ({ ...row, Filename: mediaUrl(row.Filename), Filename_0: mediaUrl(row.Filename_0) }))
  }

  function getPictures({ user, body }: Call) {
    const [tid, sysid, bbsid, userid, lid] = ['tid', 'sysid', 'bbsid', 'userid', 'lid'].map((key) => Number(body[key]) || 0)
    if (sysid) return list('p.Sysid = @sysid', { sysid }, body)
    if (bbsid) return list(`p.Bbsid = @bbsid AND @bbsid IN (${readablePosts})`, { bbsid, me: user.ID, role: user.Role }, body)
    if (userid) {
      const { perpictreeID: own, homepicsysID: everybodys } = pictureFolders
      return list('p.Tid = @own AND @me AND p.Userid = @me OR p.Tid = @everybodys', { own, everybodys, me: user.ID }, body)
    }
    if (tid === lessonFolder) {
      const isAuthor = user.Role === 1 || (user.ID && tables.lessons.get(lid!)?.Cid === user.ID)
      return isAuthor ? list(`f.Filename <> '' AND p.ID IN (${ofLesson})`, { lid }, body) : refuse('没有权限查看该课程的图片！')
    }
    const isOpen = `p.Tid NOT IN (${closed('pictree')}) OR @me AND @me IN (p.Cid, p.Userid)`
    return list(`p.Tid = @tid AND (@role = 1 OR ${isOpen})`, { tid, role: user.Role, me: user.ID }, body)
  }

  async function getInfo({ query }: Call) {
    const picture = ownerOf(context, Number(query.id))
    if (!picture?.Filename) return picinfo
    const main = mediaPath(context.folder, picture.Filename)
    const isMeasured = picture.Type === mediaKinds.picture || picture.Type === mediaKinds.video
    const small = picture.Filename_0 && (await measure(mediaPath(context.folder, picture.Filename_0)))
    return {
      ...picinfo,
      ...(isMeasured && (await measure(main))),
      Type: picture.Type,
      [picture.Type === mediaKinds.video ? 'Videoformat' : 'Pictureformat']: extname(main).slice(1),
      Size: Math.round((await stat(main)).size / 1024),
      ...(small && { Width_0: small.Width, Height_0: small.Height }),
    }
  }

  /** Only administrators move a record to another folder or give it another ID. */
  const update = (id0: number, { user, body: { title, seq, tid, id } }: Call) =>
    store.transaction(() => {
      tables.pictures.update(id0, user.Role === 1 ? { title, seq, tid } : { title, seq })
      if (user.Role === 1 && id && !renumber(context, 'picture', id0, Number(id))) refuse('这个ID已被使用！')
      return done()
    })

  function remove(id: number) {
    store.transaction(() => {
      if (inSlots(context, 'picture', [id]).size) return emptyPictures(context, [id])
      removePictures(context, [id])
      forget(context, 'picture', id)
    })
    return done()
  }

  /** Copies or links a record into others; the target 0 stands for a new one. */
  const placing = (put: typeof copyPicture) => (call: Call) => {
    const { user, body, query } = call
    const { ID, Title } = recordOf(context, 'picture', query.sourceid)
    const ids = [body].flat().map(Number)
    if (ids.length > mostTargets) refuse(`一次最多拷贝到${mostTargets}个图片！`)
    const targets = targetsOf(context, ids, query.islesson)
    checkUsable(context, 'picture', user, [ID])
    checkOwn(context, 'picture', user, targets)
    store.transaction(() => {
      for (const target of targets)
        put(context, ID, target || newPicture(context, user, { ...placeOf(context, user, query), Title }))
    })
    return done()
  }

  return {
    'pic/getpictures': { roles: everyone, handler: getPictures },
    'pic/getpicinfo': { roles: members, handler: getInfo },
    'pic/getlinks': { roles: members, handler: ({ query }) => tables.pictures.where({ Linkid: Number(query.id) || -1 }).length },
    'pic/updatepicture': editsMedium(context, 'picture', ({ query }) => query.id0, update),
    'pic/deletepicture': editsMedium(context, 'picture', ({ body }) => body.id, remove),
    'pic/copypicture': { roles: members, handler: placing(copyPicture) },
    'pic/linkpicture': { roles: members, handler: placing(linkPicture) },
  }
}
