/** A right of one user on one record, for a time. */
export const authorize = {
  ID: 0,
  Cid: 0,
  Userid: 0,
  Tablename: '',
  /** the record in that table */
  Did: 0,
  /** see `rightTypes` and `rightRules` */
  Type: 0,
  Rule: 0,
  Cdate: null as string | null,
  /** valid from, and to */
  Fdate: null as string | null,
  Tdate: null as string | null,
}
export type Authorize = typeof authorize

export const rightTypes = { read: 1, change: 2, remove: 3 }
export const rightRules = { allow: 1, forbid: 2 }
