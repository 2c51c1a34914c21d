import { mediaKinds } from './media'

/** What is requested, by `Askwhat`: to join a department, to receive a folder, or to give one away. */
export const shareKinds = { join: 0, receive: 1, give: 2 }

/** The values of `Status`. Their titles are a list of the system table. */
export const shareStatuses = { pending: 0, agreed: 1, refused: 2 }

/** The `Treeid` of a request to join. It names no folder, but a request with the `Treeid` 0 can't be agreed to. */
export const noFolder = -1

/** A request between two parties, and what it grants once agreed to. */
export const share = {
  ID: 0,
  /** see `shareKinds` */
  Askwhat: shareKinds.join,
  /** see `shareStatuses` */
  Status: shareStatuses.pending,
  /** who joins, asks for the folder or receives it */
  Userid: 0,
  /** the folder's owner; for joining, the user if he applied himself and 0 if the department invited him */
  Cid: 0,
  /** the shared folder */
  Treeid: 0,
  Deptid: 0,
  /** the join code as typed; the server checks it and doesn't store it */
  Deptvercode: '',
  Title: '',
  Content: '',
  Cdate: null as string | null,
}

/** The fields that replies add: names of `Userid` and `Cid`, the folder, the department, and the avatar of `Userid`. */
export const shareReplyFields = {
  Realname: '',
  Username: '',
  Realnamec: '',
  Usernamec: '',
  Treetitle: '',
  Deptcode: '',
  Depttitle: '',
  Pictype: mediaKinds.none as number,
  Picfilename: '',
}

export type Share = typeof share & typeof shareReplyFields

/** A request, or a shared folder, in a user's share tree. */
export interface Sharenode {
  /** "s", one more character and the request's ID; other keys don't begin with "s" */
  Idstr: string
  Title: string
  /** the folder, the request by which it is shared, and its parent, 0 for the top folder of a share */
  ID?: number
  Shareid?: number
  Pid?: number
  /** a stranger's folder, whose own folders come when it is chosen */
  Folded?: boolean
  children?: Sharenode[]
}
