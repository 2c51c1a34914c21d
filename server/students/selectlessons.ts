import { favouriteRoot } from '../../records/folders'
import type { Lesson } from '../../records/lesson'
import { fieldsOf } from '../../records/record'
import { type Selectlesson, selectlessonReplyFields } from '../../records/selectlesson'
import type { ServerContext } from '../db/context'
import { authors, type Call, done, type Endpoints, members, refuse } from '../http/endpoint'
import { idsOf } from '../http/values'
import { ownerOfFolder, rootOf } from '../access/folders'
import { mayPlay } from '../access/lessons'
import { lessonsForReply } from '../lessons/replies'
import { actsFor } from '../access/users'
import { sysEndpoints } from '../admin/sys'

/** What a row says of its lesson. */
function partOf(lesson: Lesson): typeof selectlessonReplyFields {
  const all: Record<string, unknown> = { ...lesson, Ltitle: lesson.Title, Ltype: lesson.Type }
  return Object.fromEntries(
    fieldsOf(selectlessonReplyFields).map((field) => [field, all[field]]),
  ) as typeof selectlessonReplyFields
}

/** Lessons in people's folders: an author's favourites, and what he gave his students. */
export function favouriteEndpoints(context: ServerContext): Endpoints {
  const { store, tables } = context
  const { lessons, selectlessons } = tables

  /** Whose folders a request is about. */
  function userOf({ user, body, query }: Call): number {
    const id = Number(body.userid ?? query.userid ?? user.ID)
    return actsFor(context, user, id) ? id : refuse('没有权限！')
  }

  /** The lessons of one folder; of all where there is none, or a negative one. */
  function getSelectlessons(call: Call): Selectlesson[] {
    const { ltitle = '', ltype } = call.body
    const folder = Number(call.query.treeid || -1)
    const rows = selectlessons.where({ Userid: userOf(call), ...(folder < 0 ? {} : { Treeid: folder }) })
    const found = lessons
      .where({ ID: rows.map((row) => row.Lessonid) })
      .filter(({ Title, Type }) => Title.includes(ltitle) && (!ltype || Type === Number(ltype)))
    const parts = new Map(lessonsForReply(context, found).map((lesson) => [lesson.ID, partOf(lesson)]))
    const shown: Selectlesson[] = rows
      .filter((row) => parts.has(row.Lessonid))
      .map((row) => ({ ...parts.get(row.Lessonid)!, ...row }))
    if (shown[0]) shown[0].treeidbak = folder
    return shown
  }

  /** Puts lessons into a folder. A user has each lesson once. */
  function place(call: Call, ids: readonly number[]) {
    const { user, body } = call
    const [Userid, Treeid] = [userOf(call), Number(body.treeid) || 0]
    if (Treeid && user.Role !== 1 && ownerOfFolder(context, Treeid) !== Userid) refuse('没有权限使用该目录！')
    const present = new Map(selectlessons.where({ Userid, Lessonid: ids }).map((row) => [row.Lessonid, row.ID]))
    for (const Lessonid of ids) {
      const id = present.get(Lessonid)
      if (id) selectlessons.update(id, { Treeid })
      else selectlessons.insert({ Userid, Lessonid, Treeid })
    }
    return done()
  }

  function insertSelectlesson(call: Call) {
    // Lessons yet to be written would be given to him with the first word.
    const ids = lessons.ids({ ID: idsOf(call.body.ids) })
    // Whoever is given a lesson may play it, so only those may give it who may play it themselves.
    if (!mayPlay(context, call.user, ids)) refuse('没有权限使用该课程！')
    return place(call, ids)
  }

  function moveSelectlesson(call: Call) {
    const present = selectlessons.where({ Userid: userOf(call), Lessonid: idsOf(call.body.ids) })
    return place(
      call,
      present.map((row) => row.Lessonid),
    )
  }

  function deleteSelectlessons({ user, body }: Call) {
    const rows = selectlessons.where({ ID: idsOf(body) })
    if (!rows.every((row) => actsFor(context, user, row.Userid))) refuse('没有权限！')
    selectlessons.remove(rows.map((row) => row.ID))
    return done(`移除了${rows.length}门课程！`)
  }

  const folders = sysEndpoints(context)['sys/getsyss']!

  /** The folders of a user's favourites; administrators share those of the platform. */
  function getSharetrees(call: Call) {
    const userid = userOf(call)
    const root = tables.users.get(userid)?.Role === 1 ? favouriteRoot : rootOf(context, userid, 'Usertree2')
    return folders.handler({ ...call, body: { id: root }, query: { other: '1' } })
  }

  const whole = (handler: (call: Call) => unknown) => (call: Call) => store.transaction(() => handler(call))

  return {
    'share/getsharetrees1': { roles: members, handler: getSharetrees },
    'selectlesson/getselectlessons': { roles: members, handler: getSelectlessons },
    'selectlesson/insertselectlesson': { roles: authors, handler: whole(insertSelectlesson) },
    'selectlesson/moveselectlesson': { roles: authors, handler: whole(moveSelectlesson) },
    'selectlesson/deleteselectlessons': { roles: authors, handler: whole(deleteSelectlessons) },
  }
}
