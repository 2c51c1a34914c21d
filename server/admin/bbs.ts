import { type Bbs, maxPostLength } from '../../records/bbs'
import { mayChangePost, ownPosts, postIDs, readablePosts } from '../access/posts'
import type { ServerContext } from '../db/context'
import { withRepliesSql } from '../db/threads'
import { type Call, done, type Endpoints, everyone, members, nest, refuse } from '../http/endpoint'
import { removePictures } from '../media/records'

/** Replies to replies to replies: a tree some thousands deep can't be sent, and nobody could read the board any longer. */
const deepest = 100
const depth = `WITH RECURSIVE up(ID) AS (SELECT ? UNION SELECT b.Pid FROM bbs b JOIN up ON b.ID = up.ID) SELECT count(*) FROM up`

/** The question board. */
export function bbsEndpoints(context: ServerContext): Endpoints {
  const { store, tables } = context
  const { bbss, pictures, users } = tables

  const withReplies = (ids: number[]) =>
    store.db.prepare(withRepliesSql('SELECT value FROM json_each(?)')).pluck().all(JSON.stringify(ids)) as number[]

  /**
   * What meets the conditions, as a tree with all replies below it. Without `searchChildren` only questions are searched,
   * or the replies of the post `pid`.
   */
  function getBbss({ user, body: { id, pid, cid, realname, content }, query }: Call): Bbs[] {
    const [own, readable] = [ownPosts, readablePosts].map((posts) => postIDs(context, user, posts))
    const parent = query.searchChildren === 'true' ? pid : pid || 0
    const found = bbss.search({ id, pid: parent, cid, realname, content }, 'ID').filter(({ ID }) => readable!.has(ID))
    const isTree = query.showTree === 'true'
    const posts = isTree ? bbss.where({ ID: withReplies(found.map(({ ID }) => ID)) }, 'ID') : found
    const shown = posts.map((post): Bbs => ({ ...post, createTime: post.Cdate, Editable: own!.has(post.ID) }))
    const listed = isTree ? nest(shown) : shown
    // A conversation is read from its beginning, the board from its newest question.
    return Number(pid) ? listed : listed.toReversed()
  }

  function contentOf({ content }: Call['body']): string {
    if (typeof content !== 'string' || !content.trim()) refuse('请填写内容！')
    return content.length > maxPostLength ? refuse(`内容不能超过${maxPostLength}字！`) : content
  }

  function insertBbs({ user, body }: Call) {
    const pid = Number(body.pid) || 0
    if (pid && !postIDs(context, user, readablePosts).has(pid)) refuse('没有找到要回复的内容！')
    if (Number(store.db.prepare(depth).pluck().get(pid)) > deepest) refuse('回复的层数太多，请重新提问！')
    const { Realname } = users.get(user.ID)!
    const cdate = new Date().toISOString()
    return done('', { id: bbss.insert({ pid, content: contentOf(body), cid: user.ID, Realname, cdate }) })
  }

  /** The post that a request names, for those who may change it. */
  function postOf({ user, body }: Call): number {
    const id = Number(body.id)
    return mayChangePost(context, user, id) ? id : refuse('没有权限！')
  }

  /** Only administrators move a post below another one, or to the questions. */
  function updateBbs(call: Call) {
    const [id, content] = [postOf(call), contentOf(call.body)]
    const Pid = call.user.Role === 1 ? bbss.fields(call.body).Pid : undefined
    if (Pid && (!bbss.get(Pid) || withReplies([id]).includes(Pid))) refuse('不能移到这个父节点下！')
    bbss.update(id, { Pid, content })
    return done()
  }

  /** Replies and attachments go along. */
  function deleteBbs(call: Call) {
    const ids = withReplies([postOf(call)])
    return store.transaction(() => {
      removePictures(context, pictures.ids({ Bbsid: ids }))
      bbss.remove(ids)
      return done()
    })
  }

  return {
    // Guests have no posts, and are told so by an empty board.
    'bbs/getbbss': { roles: everyone, handler: getBbss },
    'bbs/insertbbs': { roles: members, handler: insertBbs },
    'bbs/updatebbs': { roles: members, handler: updateBbs },
    'bbs/deletebbs': { roles: members, handler: deleteBbs },
  }
}
