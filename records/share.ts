/** A request between two parties, and what it grants once agreed to. */
export const share = {
  ID: 0,
  /** see `askKinds` */
  Askwhat: 0,
  /** 0 waiting, 1 agreed, 2 refused */
  Status: 0,
  /** who joins, asks for the folder or receives it */
  Userid: 0,
  /** the folder's owner; who joins, where he asked himself, 0 where the department invited him */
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

/** What replies add: names of `Userid` and `Cid`, the folder, the department, and the avatar of `Userid`. */
export const shareReplyFields = {
  Realname: '',
  Username: '',
  Realnamec: '',
  Usernamec: '',
  Treetitle: '',
  Deptcode: '',
  Depttitle: '',
  Pictype: 0,
  Picfilename: '',
}

export type Share = typeof share & typeof shareReplyFields

/** To join a department, to be given a folder, to give one away. */
export const shareKinds = { join: 0, ask: 1, give: 2 }
