import type { ServerContext } from '../db/context'

/** The parent of every account's own root: the system's tree does not show them. */
export const ownRoots = -1

/** The two trees that an account has in the system table. */
type Tree = 'Usertree' | 'Usertree2'

/** The root of an account's lesson folders or of its favourites, made where it is missing. */
export function rootOf({ store, tables }: ServerContext, userid: number, tree: Tree): number {
  return store.transaction(() => {
    const account = tables.users.get(userid)
    if (!account) return 0
    if (tables.syss.get(account[tree])) return account[tree]
    const root = tables.syss.insert({
      pid: ownRoots,
      cid: userid,
      kidid: account.Role === 3 ? userid : 0,
      title: tree === 'Usertree' ? '课程' : '收藏',
      dir: 1,
    })
    tables.users.update(userid, { [tree]: root })
    return root
  })
}

/** Whose tree a folder stands in, 0 for the system's. */
export function ownerOfFolder({ store }: ServerContext, folder: number): number {
  const sql = `WITH RECURSIVE up AS (SELECT Pid, Cid FROM sys WHERE ID = ?
      UNION SELECT s.Pid, s.Cid FROM sys s JOIN up ON s.ID = up.Pid)
    SELECT Cid FROM up WHERE Pid = ${ownRoots}`
  return (store.db.prepare(sql).pluck().get(folder) as number | undefined) ?? 0
}

/** A folder with all folders below it. */
export function foldersUnder({ store }: ServerContext, folder: number): number[] {
  const sql = `WITH RECURSIVE down(ID) AS (VALUES(?) UNION SELECT s.ID FROM sys s JOIN down ON s.Pid = down.ID WHERE s.Dir = 1)
    SELECT ID FROM down`
  return store.db.prepare(sql).pluck().all(folder) as number[]
}
