import type { User } from './user'

/** A department, such as a school or a class. Its members are the users whose request to join was agreed to, see `share`. */
export const dept = {
  ID: 0,
  Pid: 0,
  Cid: 0,
  Title: '',
  Seq: 0,
  /** the code that a request to join must carry */
  Vercode: '',
  /** the public code by which it is found */
  Code: '',
  /** 1 marked */
  Vinteger: 0,
  Content: '',
  /** quotas to distribute, in the same units as a user's */
  Aipic: 0,
  Aitoken: 0,
  Yyhc: 0,
  Yysb: 0,
  Ocr: 0,
}
export type Dept = typeof dept & {
  children?: Dept[]
  /** its name after those of the departments above it, where the user doesn't see those */
  Path?: string
}

/** A user who runs a department. */
export const deptmaster = { ID: 0, Deptid: 0, Userid: 0, Seq: 0 }

/** A department's master in replies: `ID` is that of his account. */
export type Deptmaster = Pick<User, 'ID' | 'Realname'>
