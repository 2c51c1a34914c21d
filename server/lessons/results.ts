import type { ServerContext } from '../db/context'
import { type Caller, type Call, done, type Endpoints, members, refuse } from '../http/endpoint'
import { idsOf } from '../http/values'
import { actsFor } from '../access/users'
import { mediaUrl } from '../media/slots'
import { mayPlay } from '../access/lessons'

/** What people did in lessons. */
export function resultEndpoints(context: ServerContext): Endpoints {
  const { store, tables } = context
  const { results, lessons } = tables

  /** Records are seen by whoever may act for their owner, and by those who run a department that he or his parent is in. */
  function maySee(user: Caller, owner: number) {
    const sql = `SELECT 1 FROM deptmaster m JOIN share s ON s.Deptid = m.Deptid AND s.Askwhat = 0 AND s.Status = 1
      JOIN user u ON s.Userid IN (u.ID, u.Pid) WHERE m.Userid = ? AND u.ID = ?`
    return actsFor(context, user, owner) || !!store.db.prepare(sql).get(user.ID, owner)
  }

  /** Newest first. What was done is only in the records of one lesson: it holds pictures of every page. */
  function getResults({ user, body }: Call) {
    const owner = Number(body.userid) || user.ID
    if (!maySee(user, owner)) refuse('没有权限查看学习记录！')
    const lesson = Number(body.lessonid) || 0
    const sql = `SELECT r.ID, r.Userid, r.Cid, r.Lessonid, r.Title, r.Cdate, iif(@lesson, r.Result, '') AS Result,
        l.Title AS Ltitle, l.Type AS Ltype, ifnull(f.Type, 0) AS Pictype, ifnull(f.Filename, '') AS Picfilename
      FROM result r JOIN lesson l ON l.ID = r.Lessonid
      LEFT JOIN picture p ON p.ID = l.Picid0 LEFT JOIN picture f ON f.ID = iif(p.Linkid, p.Linkid, p.ID)
      WHERE r.Userid = @owner AND @lesson IN (0, r.Lessonid) AND instr(l.Title, @title)
        AND (@types = '[]' OR l.Type IN (SELECT value FROM json_each(@types)))
      ORDER BY r.Cdate DESC, r.ID DESC`
    const filter = { owner, lesson, title: body.ltitle ?? '', types: JSON.stringify(idsOf(body.ltypes)) }
    const rows = store.db.prepare(sql).all(filter) as { Picfilename: string }[]
    return rows.map((row) => ({ ...row, Picfilename: mediaUrl(row.Picfilename) }))
  }

  /** A title that its owner used in this lesson before names the record to replace. */
  function insertResult({ user, body }: Call) {
    const Lessonid = Number(body.lessonid)
    if (!lessons.get(Lessonid)) refuse('课程不存在！')
    // The list of records shows the lesson's title and picture.
    if (!mayPlay(context, user, [Lessonid])) refuse('没有权限使用该课程！')
    const record = {
      Lessonid,
      Userid: user.ID,
      Cid: user.ID,
      Title: body.title,
      Result: body.result,
      Cdate: new Date().toISOString(),
    }
    const [same] = record.Title ? results.where({ Lessonid, Userid: user.ID, Title: record.Title }) : []
    if (same) results.update(same.ID, record)
    return done('', { id: same?.ID ?? results.insert(record) })
  }

  function deleteResults(user: Caller, ids: readonly number[]) {
    const owners = store.db.prepare('SELECT DISTINCT Userid FROM result WHERE ID IN (SELECT value FROM json_each(?))')
    const allowed = (owners.pluck().all(JSON.stringify(ids)) as number[]).every((owner) => actsFor(context, user, owner))
    if (!allowed) refuse('没有权限删除学习记录！')
    results.remove(ids)
    return done('删除成功！')
  }

  return {
    'lesson/getresults': { roles: members, handler: getResults },
    'lesson/insertresult': { roles: members, handler: insertResult },
    'lesson/deleteresult': { roles: members, handler: ({ user, body }) => deleteResults(user, idsOf(body.id)) },
    'lesson/deleteresults': { roles: members, handler: ({ user, body }) => deleteResults(user, idsOf(body)) },
  }
}
