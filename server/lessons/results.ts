import type { DeletionEffects } from '../../records/lesson'
import type { Body } from '../../records/record'
import type { Result } from '../../records/result'
import { contains } from '../../records/search'
import type { ServerContext } from '../db/context'
import { authors, type Caller, type Call, done, type Endpoints, members, refuse } from '../http/endpoint'
import { takeReservedSpace } from '../http/freeSpace'
import { idsOf, type Keys, number, text } from '../http/values'
import { heldLessons, mayPlay, mayRemoveLessons } from '../access/lessons'
import { keepsResultsOf } from '../access/results'
import { storeText } from '../media/privateTexts'
import { BatchedList } from '../http/largeReplies'
import { pagesFor } from './drawnPages'
import { lessonsForReply } from './replies'
import { resultOf } from './resultTexts'
import { countBuyers, soldLessons } from './soldLessons'

/** Endpoints for results: the saved records of what a user did in a lesson. */
export function resultEndpoints(context: ServerContext): Endpoints {
  const { store, tables } = context
  const { results, lessons } = tables

  /**
   * Returns results, newest first. What they hold can be megabytes of pictures and recordings, so it is sent only when one
   * lesson is requested. With an `id` as well, only the record of that ID has it.
   */
  function getResults({ user, body }: Call<Keys<'id' | 'userid' | 'lessonid' | 'ltitle' | 'ltypes'>>) {
    const owner = number(body.userid) || user.ID
    if (!keepsResultsOf(context, user, owner)) refuse('没有权限查看学习记录！')
    const lesson = number(body.lessonid)
    const sql = `SELECT ID, Userid, Cid, Lessonid, Title, Pages, Shown, Cdate FROM result
      WHERE Userid = @owner AND @lesson IN (0, Lessonid) ORDER BY Cdate DESC, ID DESC`
    const rows = store.db.prepare(sql).all({ owner, lesson }) as Omit<Result, 'Result'>[]
    const types = idsOf(body.ltypes)
    const known = heldLessons(context, user, owner, [...new Set(rows.map(({ Lessonid }) => Lessonid))])
    const found = known.filter(({ Title, Type }) => contains(Title, text(body.ltitle)) && (!types.length || types.includes(Type)))
    const lessonByID = new Map(lessonsForReply(context, found).map((each) => [each.ID, each]))
    const listed = new Map(rows.filter(({ Lessonid }) => lessonByID.has(Lessonid)).map((row) => [row.ID, row]))

    async function read([id]: number[]) {
      const row = listed.get(id!)!
      const { Title, Type, Pictype0, Picfilename0 } = lessonByID.get(row.Lessonid)!
      const isWanted = lesson && (body.id === undefined || number(body.id) === id)
      const Result = isWanted ? await resultOf(context, id!) : ''
      // An older result has its drawings in the order of the pages that their owner gets, not of those that the caller gets.
      const Pages = row.Pages || (Result && pagesFor(context, owner, row.Lessonid))
      return [{ ...row, Result, Pages, Ltitle: Title, Ltype: Type, Pictype: Pictype0, Picfilename: Picfilename0 }]
    }
    return new BatchedList([...listed.keys()], read, 1)
  }

  /** Returns how many people have bought lessons, and how many results of other users go when the caller deletes them. */
  function getDeletionEffects({ user, body }: Call) {
    const ids = idsOf(body)
    if (!mayRemoveLessons(context, user, ids)) refuse('没有权限删除该课程！')
    const sold = soldLessons(context, ids)
    const unsold = ids.filter((id) => !sold.includes(id))
    const sql = 'SELECT count(*) FROM result WHERE Lessonid IN (SELECT value FROM json_each(?)) AND Userid <> ?'
    const lost = store.db.prepare(sql).pluck().get(JSON.stringify(unsold), user.ID) as number
    return { buyers: countBuyers(context, sold), results: lost } satisfies DeletionEffects
  }

  /** Saves a result. It replaces the caller's result with the same title in this lesson, if there is one. */
  async function insertResult({ user, body }: Call<Body<Result>>) {
    const Lessonid = number(body.lessonid)
    function checkLesson() {
      if (!lessons.get(Lessonid)) refuse('课程不存在！')
      // Without this check, the list of results would reveal the title and picture of any lesson.
      if (!mayPlay(context, user, [Lessonid])) refuse('没有权限使用该课程！')
    }
    checkLesson()
    const {
      Title = '',
      Result = '',
      Shown = '',
    } = results.fields({
      Title: body.title,
      Result: body.result,
      Shown: body.shown,
    })
    await takeReservedSpace(context, user, Result.length)
    const Filename = await storeText(context, Result)
    try {
      return store.transaction(() => {
        // The lesson may have been deleted or withdrawn while the file was stored.
        checkLesson()
        const Pages = text(body.pages) || pagesFor(context, user.ID, Lessonid)
        const saved = { Title, Result: '', Filename, Pages, Shown, Cdate: new Date().toISOString() }
        const record = { Lessonid, Userid: user.ID, Cid: user.ID, ...saved }
        const [existing] = Title ? results.ids({ Lessonid, Userid: user.ID, Title }) : []
        if (existing) results.update(existing, record)
        return done('', { id: existing ?? results.insert(record) })
      })
    } finally {
      store.releaseFiles([Filename])
    }
  }

  function deleteResults(user: Caller, ids: readonly number[]) {
    const owners = store.db.prepare('SELECT DISTINCT Userid FROM result WHERE ID IN (SELECT value FROM json_each(?))')
    const allowed = (owners.pluck().all(JSON.stringify(ids)) as number[]).every((owner) => keepsResultsOf(context, user, owner))
    if (!allowed) refuse('没有权限删除学习记录！')
    results.remove(ids)
    return done('删除成功！')
  }

  return {
    'lesson/getdeletioneffects': { roles: authors, handler: getDeletionEffects },
    'lesson/getresults': { roles: members, handler: getResults },
    'lesson/insertresult': { roles: members, handler: insertResult },
    'lesson/deleteresult': { roles: members, handler: ({ user, body }: Call<Keys<'id'>>) => deleteResults(user, idsOf(body.id)) },
    'lesson/deleteresults': { roles: members, handler: ({ user, body }) => deleteResults(user, idsOf(body)) },
  }
}
