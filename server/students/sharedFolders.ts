import type { Sys } from '../../records/sys'
import { sharesOpenTo } from '../access/classes'
import type { ServerContext } from '../db/context'
import { foldersUnder } from '../db/folderTrees'
import { nest } from '../db/nest'

/** Returns the folders shared with a user as trees. Each folder appears once, and the top folders have the `Pid` 0. */
export function sharedFolders(context: ServerContext, userid: number): Sys[] {
  const shares = sharesOpenTo(context, userid)
  const shareOfFolder = new Map(shares.flatMap(({ ID, Treeid }) => foldersUnder(context, Treeid).map((folder) => [folder, ID])))
  const folders = context.tables.syss.where({ ID: [...shareOfFolder.keys()], Dir: 1 })
  return nest<Sys>(
    folders.map((folder) => ({
      ...folder,
      Pid: shareOfFolder.has(folder.Pid) ? folder.Pid : 0,
      Shareid: shareOfFolder.get(folder.ID),
    })),
  )
}
