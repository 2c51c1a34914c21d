// Permissions on the question board: who may read and change a post.
import { sysNodes } from '../../records/sys'
import { roles } from '../../records/user'
import type { ServerContext } from '../db/context'
import { withRepliesSql } from '../db/threads'
import type { Caller } from '../http/endpoint'

/** Selects the posts that `@me` wrote, and all posts for the board's moderators. */
export const ownPostsSql = `SELECT ID FROM bbs WHERE Cid = @me
  OR @me IN (SELECT Vinteger FROM sys WHERE Pid = ${sysNodes.boardAdministrators} AND Vinteger > 0 AND Valid)`

/** Selects the posts that `@me` may change with his `@role`: administrators change all. */
const changeablePostsSql = `${ownPostsSql} OR @role = ${roles.administrator}`

/** Selects the posts that `@me` may read with his `@role`: those he may change, and the replies below them. */
export const readablePostsSql = withRepliesSql(changeablePostsSql)

/** Returns the IDs that one of the queries above selects for a user. */
export const postIDs = ({ store }: ServerContext, { ID: me, Role: role }: Caller, sql: string) =>
  new Set(store.db.prepare(sql).pluck().all({ me, role }) as number[])

export const mayChangePost = (context: ServerContext, user: Caller, id: number) =>
  postIDs(context, user, changeablePostsSql).has(id)
