import { mediaKinds } from './media'

/** What is requested, by `Askwhat`: to join a department, to receive a folder, or to give one away. */
export const shareKinds = { join: 0, receive: 1, give: 2 }

/** A request between two parties, and what it grants once agreed to. */
export const share = {
  ID: 0,
  /** see `shareKinds` */
  Askwhat: shareKinds.join,
  /** 0 waiting, 1 agreed, 2 refused */
  Status: 0,
  /** who joins, asks for the folder or receives it */
  Userid: 0,
  /** the folder's owner; for joining, the user if he applied himself and 0 if the department invited him */
  Cid: 0,
  /** the shared folder */
  Treeid: 0,
  Deptid: 0,
  /** the join code as typed */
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
  Pictype: mediaKinds.none,
  Picfilename: '',
}

export type Share = typeof share & typeof shareReplyFields
