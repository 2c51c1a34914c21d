/** Builds a tree: puts each row into its parent's `children`, and returns the rows whose parent is not among them. */
export function nest<R extends { ID: number; Pid: number; children?: R[] }>(rows: R[]): R[] {
  const byID = new Map(rows.map((row) => [row.ID, row]))
  return rows.filter((row) => {
    const parent = byID.get(row.Pid)
    if (parent) (parent.children ??= []).push(row)
    return !parent
  })
}
