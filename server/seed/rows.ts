import type { Sys } from '../../records/sys'
import type { Table } from '../db/store'
import type { Ledger } from './ledger'

/** A row of first data in a tree. It is known by its fixed `ID`, or else by its parent and its title. */
export type SeedRow = Partial<Omit<Sys, 'children'>> & { Title: string; children?: SeedRow[] }

type TreeRow = { ID: number; Pid: number; Title: string; Seq: number }

/** Adds the rows of a tree that the store has never had. Existing rows are not touched. */
export function seedRows<F extends TreeRow>(ledger: Ledger, tree: Table<F>, rows: readonly SeedRow[]) {
  const table = tree as unknown as Table<TreeRow>

  /** `Pid` is undefined below a row that was deleted: only rows with a fixed ID are still added then, at the top. */
  function addAll(siblings: readonly SeedRow[], parentKey: string, Pid: number | undefined) {
    siblings.forEach(({ children = [], ...row }, index) => {
      const key = row.ID ? `${table.name}/${row.ID}` : `${parentKey}/${row.Title}`
      const knownID = ledger.recordID(key) || row.ID
      let id = (knownID ? table.get(knownID) : table.where({ Pid: Pid ?? NaN, Title: row.Title })[0])?.ID
      if (!id && !ledger.has(key) && (row.ID || Pid !== undefined))
        id = table.insert({ Seq: 10 * (index + 1), ...row, Pid: Pid ?? 0 })
      if (id && id !== ledger.recordID(key)) ledger.note(key, id)
      addAll(children, key, id)
    })
  }
  addAll(rows, table.name, 0)
}
