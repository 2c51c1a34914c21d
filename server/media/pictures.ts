import { pictureFolders } from '../../records/folders'
import { picinfo, type Picture } from '../../records/media'
import type { House } from '../app'
import { type Call, done, type Endpoints, everyone, members, refused } from '../endpoint'
import { locationOf } from '../slots'
import { pathOf } from './files'
import { kinds, measure } from './kinds'
import { copyPicture, emptyPictures, linkPicture, ownerOf, removePictures } from './records'
import { forget, isInSlot, renumber } from './references'
import { changing, closed, foreign, idsOf, lessonFolder, mayChange, mayUse, newPicture, placeOf, targetsOf } from './whose'
import { stat } from 'node:fs/promises'
import { extname } from 'node:path'

/** The pictures of a lesson: its own, and those of its pages, questions, elements and answers. */
const ofLesson = `SELECT Picid0 FROM lesson WHERE ID = @lid UNION SELECT Picid1 FROM lesson WHERE ID = @lid
  UNION SELECT Picid FROM item WHERE Lid = @lid UNION SELECT Picid1 FROM item WHERE Lid = @lid`

/** The records of pictures and videos, and of what is kept beside them. */
export function pictureEndpoints(house: House): Endpoints {
  const { store, tables } = house

  /** Records as replies carry them: a reference shows the file that it refers to. */
  function list(condition: string, values: Record<string, unknown>, { title, seq }: { title?: unknown; seq?: unknown }) {
    const order = Number(seq) === 1 ? 'p.Seq DESC, p.ID DESC' : 'p.Seq, p.ID'
    const sql = `SELECT p.*, f.Type, f.Filename, f.Type_0, f.Filename_0, f.Width, f.Height
      FROM picture p JOIN picture f ON f.ID = iif(p.Linkid, p.Linkid, p.ID)
      WHERE (${condition}) AND instr(p.Title, @title) ORDER BY ${order}`
    const rows = store.db.prepare(sql).all({ ...values, title: String(title ?? '') }) as Picture[]
    return rows.map((row) => ({ ...row, Filename: locationOf(row.Filename), Filename_0: locationOf(row.Filename_0) }))
  }

  function getPictures({ user, body }: Call) {
    const [tid, sysid, bbsid, userid, lid] = ['tid', 'sysid', 'bbsid', 'userid', 'lid'].map((key) => Number(body[key]) || 0)
    if (sysid) return list('p.Sysid = @sysid', { sysid }, body)
    if (bbsid) return list('p.Bbsid = @bbsid', { bbsid }, body)
    if (userid) {
      const { perpictreeID: own, homepicsysID: everybodys } = pictureFolders
      return list('p.Tid = @own AND p.Userid = @me OR p.Tid = @everybodys', { own, everybodys, me: user.ID }, body)
    }
    if (tid === lessonFolder) {
      const mine = user.Role === 1 || (user.ID && tables.lessons.get(lid!)?.Cid === user.ID)
      return mine ? list(`f.Filename <> '' AND p.ID IN (${ofLesson})`, { lid }, body) : refused('没有权限查看这个课程的图片！')
    }
    const open = `p.Tid NOT IN (${closed('pictree')}) OR @me AND @me IN (p.Cid, p.Userid)`
    return list(`p.Tid = @tid AND (@role = 1 OR ${open})`, { tid, role: user.Role, me: user.ID }, body)
  }

  async function getInfo({ query }: Call) {
    const picture = ownerOf(house, Number(query.id))
    if (!picture?.Filename) return picinfo
    const [main, small] = [picture.Filename, picture.Filename_0].map((name) => pathOf(house.folder, name))
    const isMeasured = picture.Type === kinds.picture || picture.Type === kinds.video
    const facts = isMeasured ? await measure(main!) : undefined
    const thumbnail = picture.Filename_0 ? await measure(small!) : undefined
    const format = extname(main!).slice(1)
    return {
      ...picinfo,
      ...facts,
      Type: picture.Type,
      [picture.Type === kinds.video ? 'Videoformat' : 'Pictureformat']: format,
      Size: Math.round((await stat(main!)).size / 1024),
      Width_0: thumbnail?.Width ?? 0,
      Height_0: thumbnail?.Height ?? 0,
    }
  }

  /** Only administrators move a record to another folder or give it another ID. */
  function updatePicture(id0: number, { user, body }: Call) {
    const { title, seq, id, tid } = body
    const to = (user.Role === 1 && Number(id)) || id0
    if (to !== id0 && tables.pictures.get(to)) return refused('这个ID已被使用！')
    store.whole(() => {
      tables.pictures.update(id0, user.Role === 1 ? { id: to, tid, title, seq } : { title, seq })
      if (to !== id0) renumber(house, 'picture', id0, to)
    })
    return done()
  }

  /** A slot keeps its record, so that something else can be put into it. */
  function deletePicture(id: number) {
    store.whole(() => {
      if (isInSlot(house, 'picture', id)) return emptyPictures(house, [id])
      removePictures(house, [id])
      forget(house, 'picture', id)
    })
    return done()
  }

  /** Copies or links a record into others; the target 0 stands for a new one. */
  const placing = (put: typeof copyPicture) => (call: Call) => {
    const { user, body, query } = call
    const source = tables.pictures.get(Number(query.sourceid))
    const targets = targetsOf(house, idsOf(body), query.islesson)
    if (!source || !targets.length) return refused('没有找到图片！')
    if (!mayUse(house, 'picture', user, [source.ID])) return refused('没有权限使用这张图片！')
    const place = placeOf(house, user, query)
    if (!mayChange(house, 'picture', user, targets) || (targets.includes(0) && !place)) return refused(foreign.picture)
    store.whole(() => {
      for (const target of targets) put(house, source.ID, target || newPicture(house, user, { ...place, Title: source.Title }))
    })
    return done()
  }

  return {
    'pic/getpictures': { roles: everyone, answer: getPictures },
    'pic/getpicinfo': { roles: members, answer: getInfo },
    'pic/getlinks': { roles: members, answer: ({ query }) => tables.pictures.where({ Linkid: Number(query.id) || -1 }).length },
    'pic/updatepicture': { roles: members, answer: changing(house, 'picture', ({ query }) => query.id0, updatePicture) },
    'pic/deletepicture': { roles: members, answer: changing(house, 'picture', ({ body }) => body.id, deletePicture) },
    'pic/copypicture': { roles: members, answer: placing(copyPicture) },
    'pic/linkpicture': { roles: members, answer: placing(linkPicture) },
  }
}
