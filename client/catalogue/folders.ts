import type { Sys } from '../../records/sys'

/** The folders from the top of a tree down to one; none where the tree doesn't hold it. */
export function pathTo(tree: readonly Sys[], id: number): Sys[] {
  for (const folder of tree) {
    if (folder.ID === id) return [folder]
    const below = pathTo(folder.children ?? [], id)
    if (below.length) return [folder, ...below]
  }
  return []
}

/** The IDs of a folder and of all folders below it. */
export const withBelow = (folder: Sys): number[] => [folder.ID, ...(folder.children ?? []).flatMap(withBelow)]

/** The part of a tree that leads to some of the given folders. */
export const leadingTo = (ids: ReadonlySet<number>, tree: readonly Sys[]): Sys[] =>
  tree
    .map((folder) => ({ ...folder, children: leadingTo(ids, folder.children ?? []) }))
    .filter((folder) => ids.has(folder.ID) || folder.children.length)
