import { favouriteRoot } from '../records/folders'
import type { Lesson } from '../records/lesson'
import { fieldsOf } from '../records/record'
import { type Selectlesson, selectlessonShown } from '../records/selectlesson'
import type { House } from './house'
import { authors, type Call, done, type Endpoints, idsOf, members, refuse } from './endpoint'
import { ownerOfFolder, rootOf } from './folders'
import { mayPlay } from './lessons/rights'
import { showLessons } from './lessons/show'
import { actsFor } from './people'
import { sysEndpoints } from './sys'

/** What a row says of its lesson. */
function partOf(lesson: Lesson): typeof selectlessonShown {
  const all: Record<string, unknown> = { ...lesson, Ltitle: lesson.Title, Ltype: lesson.Type }
  return Object.fromEntries(fieldsOf(selectlessonShown).map((field) => [field, all[field]])) as typeof selectlessonShown
}

/** Lessons in people's folders: an author's favourites, and what he gave his students. */
export function favouriteEndpoints(house: House): Endpoints {
  const { store, tables } = house
  const { lessons, selectlessons } = tables

  /** Whose folders a request is about. */
  function userOf({ user, body, query }: Call): number {
    const id = Number(body.userid ?? query.userid ?? user.ID)
    return actsFor(house, user, id) ? id : refuse('没有权限！')
  }

  /** The lessons of one folder; of all where there is none, or a negative one. */
  function getSelectlessons(call: Call): Selectlesson[] {
    const { ltitle = '', ltype } = call.body
    const folder = Number(call.query.treeid || -1)
    const rows = selectlessons.where({ Userid: userOf(call), ...(folder < 0 ? {} : { Treeid: folder }) })
    const found = lessons
      .where({ ID: rows.map((row) => row.Lessonid) })
      .filter(({ Title, Type }) => Title.includes(ltitle) && (!ltype || Type === Number(ltype)))
    const parts = new Map(showLessons(house, found).map((lesson) => [lesson.ID, partOf(lesson)]))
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
    if (Treeid && user.Role !== 1 && ownerOfFolder(house, Treeid) !== Userid) refuse('没有权限使用该目录！')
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
    if (!mayPlay(house, call.user, ids)) refuse('没有权限使用该课程！')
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
    if (!rows.every((row) => actsFor(house, user, row.Userid))) refuse('没有权限！')
    selectlessons.remove(rows.map((row) => row.ID))
    return done(`移除了${rows.length}门课程！`)
  }

  const folders = sysEndpoints(house)['sys/getsyss']!

  /** The folders of a user's favourites; administrators share those of the platform. */
  function getSharetrees(call: Call) {
    const userid = userOf(call)
    const root = tables.users.get(userid)?.Role === 1 ? favouriteRoot : rootOf(house, userid, 'Usertree2')
    return folders.answer({ ...call, body: { id: root }, query: { other: '1' } })
  }

  const whole = (answer: (call: Call) => unknown) => (call: Call) => store.whole(() => answer(call))

  return {
    'share/getsharetrees1': { roles: members, answer: getSharetrees },
    'selectlesson/getselectlessons': { roles: members, answer: getSelectlessons },
    'selectlesson/insertselectlesson': { roles: authors, answer: whole(insertSelectlesson) },
    'selectlesson/moveselectlesson': { roles: authors, answer: whole(moveSelectlesson) },
    'selectlesson/deleteselectlessons': { roles: authors, answer: whole(deleteSelectlessons) },
  }
}
