import { type Bbs, maxPostLength } from '../../records/bbs'
import { maxPostsPerDay } from '../../records/limits'
import { mayChangePost, ownPostsSql, postIDs, readablePostsSql } from '../access/posts'
import type { ServerContext } from '../db/context'
import { withRepliesSql } from '../db/threads'
import { type Call, done, type Endpoints, everyone, members, refuse } from '../http/endpoint'
import { nest } from '../db/nest'
import { withUrls } from '../media/slots'
import { roles } from '../../records/user'
import type { Body } from '../../records/record'

/** A tree some thousands deep can't be serialised, and would make the board unreadable for everybody. */
const maxReplyDepth = 100
const depthSql = `WITH RECURSIVE up(ID) AS (SELECT ? UNION SELECT b.Pid FROM bbs b JOIN up ON b.ID = up.ID) SELECT count(*) FROM up`

/** The question board. */
export function bbsEndpoints(context: ServerContext): Endpoints {
  const { store, tables } = context
  const { bbss, users } = tables

  const withReplies = (ids: number[]) =>
    store.db.prepare(withRepliesSql('SELECT value FROM json_each(?)')).pluck().all(JSON.stringify(ids)) as number[]

  /**
   * Returns the matching posts, with `showTree` each with all its replies. Without `searchChildren` only questions are
   * searched, or the replies to the post `pid`.
   */
  function getBbss({ user, body, query }: Call<Body<Bbs>, 'searchChildren' | 'showTree'>): Bbs[] {
    const { pid } = body
    const own = postIDs(context, user, ownPostsSql)
    const readable = postIDs(context, user, readablePostsSql)
    const parent = query.searchChildren === 'true' ? pid : pid || 0
    const found = bbss.search({ ...body, pid: parent }, 'ID').filter(({ ID }) => readable.has(ID))
    const isTree = query.showTree === 'true'
    const posts = isTree ? bbss.where({ ID: withReplies(found.map(({ ID }) => ID)) }, 'ID') : found
    const rows = posts.map((post): Bbs => ({ ...post, createTime: post.Cdate, Editable: own.has(post.ID), Pictures: [] }))
    const byID = new Map(rows.map((row) => [row.ID, row]))
    for (const picture of tables.pictures.where({ Bbsid: [...byID.keys()] }))
      byID.get(picture.Bbsid)!.Pictures.push(withUrls(picture))
    const listed = isTree ? nest(rows) : rows
    // A conversation is read from its beginning, the board from its newest question.
    return Number(pid) ? listed : listed.toReversed()
  }

  function contentOf({ content }: Body<Bbs>): string {
    if (typeof content !== 'string' || !content.trim()) refuse('请填写内容！', 'Content')
    return content.length > maxPostLength ? refuse(`内容不能超过${maxPostLength}字！`, 'Content') : content
  }

  function insertBbs({ user, body }: Call<Body<Bbs>>) {
    const pid = Number(body.pid) || 0
    if (pid && !postIDs(context, user, readablePostsSql).has(pid)) refuse('没有找到要回复的内容！', 'Pid')
    if (Number(store.db.prepare(depthSql).pluck().get(pid)) > maxReplyDepth) refuse('回复的层数太多，请重新提问！')
    const yesterday = new Date(Date.now() - 24 * 3600_000).toISOString()
    const posted = store.db.prepare('SELECT count(*) FROM bbs WHERE Cid = ? AND Cdate > ?').pluck().get(user.ID, yesterday)
    if (Number(posted) >= maxPostsPerDay) refuse('今天写得太多了，请明天再来！')
    const { Realname } = users.get(user.ID)!
    const cdate = new Date().toISOString()
    return done('', { id: bbss.insert({ Pid: pid, Content: contentOf(body), Cid: user.ID, Realname, Cdate: cdate }) })
  }

  /** Returns the ID of the post that a request names; refuses if the caller may not change it. */
  function changeablePostID({ user, body }: Call<Body<Bbs>>): number {
    const id = Number(body.id)
    return mayChangePost(context, user, id) ? id : refuse('没有权限！')
  }

  /** Only administrators move a post below another one, or to the questions. */
  function updateBbs(call: Call<Body<Bbs>>) {
    const [id, content] = [changeablePostID(call), contentOf(call.body)]
    const Pid = call.user.Role === roles.administrator ? bbss.changes(call.body).Pid : undefined
    if (Pid && (!bbss.get(Pid) || withReplies([id]).includes(Pid))) refuse('不能移到这个父节点下！', 'Pid')
    bbss.update(id, { Pid, Content: content })
    return done()
  }

  function deleteBbs(call: Call<Body<Bbs>>) {
    bbss.remove([changeablePostID(call)])
    return done()
  }

  return {
    // Guests have no posts, so they get an empty board instead of a refusal.
    'bbs/getbbss': { roles: everyone, handler: getBbss },
    'bbs/insertbbs': { roles: members, handler: insertBbs },
    'bbs/updatebbs': { roles: members, handler: updateBbs },
    'bbs/deletebbs': { roles: members, handler: deleteBbs },
  }
}
