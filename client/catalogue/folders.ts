import type { Sys } from '../../records/sys'

/** Returns the folders from the top of a tree down to the given one; an empty path if it is not in the tree. */
export function pathTo(tree: readonly Sys[], id: number): Sys[] {
  for (const folder of tree) {
    if (folder.ID === id) return [folder]
    const below = pathTo(folder.children ?? [], id)
    if (below.length) return [folder, ...below]
  }
  return []
}

/** Returns the IDs of a folder and of all folders below it. */
export const subtreeIDs = (folder: Sys): number[] => [folder.ID, ...(folder.children ?? []).flatMap(subtreeIDs)]

/** Returns the tree without the branches that hold none of the given folders. */
export const pruneTree = (ids: ReadonlySet<number>, tree: readonly Sys[]): Sys[] =>
  tree
    .map((folder) => ({ ...folder, children: pruneTree(ids, folder.children ?? []) }))
    .filter((folder) => ids.has(folder.ID) || folder.children.length)
