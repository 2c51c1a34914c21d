// The trees of lesson folders and favourites in the system table.
import { favouriteRoot } from '../../records/folders'
import { maxFolderDepth } from '../../records/limits'
import { type Sys, sys as blank } from '../../records/sys'
import { roles } from '../../records/user'
import type { ServerContext } from './context'
import { nest } from './nest'

/** The `Pid` of every account's root folder. No row has this ID, so the system's tree does not show them. */
export const ownRoots = -1

/** The two trees that an account has in the system table. */
export type UserTree = 'Usertree' | 'Usertree2'

/** Returns the root of an account's lesson folders or favourites, and creates it if it is missing. */
export function rootOf({ store, tables }: ServerContext, userid: number, tree: UserTree): number {
  return store.transaction(() => {
    const account = tables.users.get(userid)
    if (!account) return 0
    if (tables.syss.get(account[tree])) return account[tree]
    const root = tables.syss.insert({
      Pid: ownRoots,
      Cid: userid,
      Kidid: account.Role === roles.student ? userid : 0,
      Title: tree === 'Usertree' ? '课程' : '收藏',
      Dir: 1,
    })
    tables.users.update(userid, { [tree]: root })
    return root
  })
}

/**
 * Returns the roots of an account's favourites. Administrators have those of the platform, and those that they kept as authors.
 */
export function favouriteRootsOf(context: ServerContext, userid: number): number[] {
  const own = rootOf(context, userid, 'Usertree2')
  return context.tables.users.get(userid)?.Role === roles.administrator ? [favouriteRoot, own] : [own]
}

/** Returns the ID of the user whose tree contains a folder, 0 for the system's tree. */
export function ownerOfFolder({ store }: ServerContext, folder: number): number {
  const sql = `WITH RECURSIVE up AS (SELECT Pid, Cid FROM sys WHERE ID = ?
      UNION SELECT s.Pid, s.Cid FROM sys s JOIN up ON s.ID = up.Pid)
    SELECT Cid FROM up WHERE Pid = ${ownRoots}`
  return (store.db.prepare(sql).pluck().get(folder) as number | undefined) ?? 0
}

/** Selects the IDs of a folder, given as an SQL expression, and of all folders below it. */
export const foldersUnderSql = (folder: string | number) => `WITH RECURSIVE down(ID) AS (VALUES(${folder})
  UNION SELECT s.ID FROM sys s JOIN down ON s.Pid = down.ID WHERE s.Dir = 1) SELECT ID FROM down`

/** Returns the IDs of a folder and of all folders below it. */
export const foldersUnder = ({ store }: ServerContext, folder: number) =>
  store.db.prepare(foldersUnderSql('?')).pluck().all(folder) as number[]

/** Returns whether a folder, with all below it, would lie too deep in another one. A new folder has the ID 0. */
export function nestsTooDeeply({ store }: ServerContext, folder: number, parent: number) {
  const above = `WITH RECURSIVE up(ID) AS (VALUES(@parent) UNION SELECT s.Pid FROM sys s JOIN up ON s.ID = up.ID WHERE s.Pid > 0)
    SELECT count(*) FROM up`
  const below = `WITH RECURSIVE down(ID, Depth) AS (VALUES(@folder, 1)
    UNION ALL SELECT s.ID, Depth + 1 FROM down JOIN sys s ON s.Pid = down.ID AND s.Dir = 1 WHERE Depth <= ${maxFolderDepth} AND down.ID)
    SELECT max(Depth) FROM down`
  const depth = store.db.prepare(`SELECT (${above}) + (${below})`).pluck().get({ folder, parent })
  return Number(depth) > maxFolderDepth
}

/** Returns the folders below `root` as a tree. The headings are the entries "all" and "unfiled" above a tree of lessons. */
export function folderTree(context: ServerContext, root: number, { withRoot = false, withHeadings = false }): Sys[] {
  const ids = foldersUnder(context, root).filter((id) => id !== root || withRoot)
  const headings = [
    { ...blank, ID: -1, Title: '全部', Dir: 1 },
    { ...blank, ID: 0, Title: '未分类', Dir: 1 },
  ]
  return [...(withHeadings ? headings : []), ...nest<Sys>(context.tables.syss.where({ ID: ids, Dir: 1 }))]
}
