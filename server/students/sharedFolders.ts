import type { Sys } from '../../records/sys'
import { sharesOpenTo } from '../access/classes'
import type { ServerContext } from '../db/context'
import { foldersUnder } from '../db/folderTrees'
import { nest } from '../db/nest'

/**
 * Returns the folders shared with a user as trees. Each folder appears once, and the top folders have the `Pid` 0. Of `folded` shares
 * only these are read.
 */
export function sharedFolders(context: ServerContext, userid: number, folded: readonly number[] = []): Sys[] {
  const shares = sharesOpenTo(context, userid)
  const foldersOf = ({ ID, Treeid }: (typeof shares)[number]) => (folded.includes(ID) ? [Treeid] : foldersUnder(context, Treeid))
  const shareOfFolder = new Map(shares.flatMap((share) => foldersOf(share).map((folder) => [folder, share.ID])))
  const folders = context.tables.syss.where({ ID: [...shareOfFolder.keys()], Dir: 1 })
  return nest<Sys>(
    folders.map((folder) => ({
      ...folder,
      Pid: shareOfFolder.has(folder.Pid) ? folder.Pid : 0,
      Shareid: shareOfFolder.get(folder.ID),
    })),
  )
}
