import { type Share, type share, shareKinds, type Sharenode, shareReplyFields, shareStatuses } from '../../records/share'
import { type Sys, sysNodes } from '../../records/sys'
import { roles } from '../../records/user'
import { sharesOpenTo, teaches } from '../access/classes'
import type { ServerContext } from '../db/context'
import { foldersUnder } from '../db/folderTrees'
import type { Caller } from '../http/endpoint'
import { addPictureSlots } from '../media/slots'
import { sharedFolders } from '../students/sharedFolders'

const byID = <R extends { ID: number }>(rows: R[]) => new Map(rows.map((row) => [row.ID, row]))

/** Returns requests with the names of their parties, folders and departments. */
export function sharesForReply(context: ServerContext, user: Caller, rows: (typeof share)[]): Share[] {
  const { users, syss, depts } = context.tables
  const people = byID(users.where({ ID: rows.flatMap(({ Userid, Cid }) => [Userid, Cid]) }))
  const folders = byID(syss.where({ ID: rows.map(({ Treeid }) => Treeid) }))
  const departments = byID(depts.where({ ID: rows.map(({ Deptid }) => Deptid) }))
  // A login name is half of a sign-in, so sending a request doesn't reveal it to the other side.
  const loginName = (id: number) => ((user.Role === roles.administrator || id === user.ID) && people.get(id)?.Username) || ''
  const avatars = rows.map(({ Askwhat, Status, Userid, Cid }) => {
    const { Pictype, Picfilename } = shareReplyFields
    // A department sees the avatar of somebody it invited only once he has agreed.
    const isShown = Askwhat === shareKinds.join && (Cid || Status === shareStatuses.agreed)
    return { Picid: isShown ? (people.get(Userid)?.Picid ?? 0) : 0, Pictype, Picfilename }
  })
  addPictureSlots(context, avatars, [''])
  return rows.map((row, i) => ({
    ...row,
    Realname: people.get(row.Userid)?.Realname ?? '',
    Username: loginName(row.Userid),
    Realnamec: people.get(row.Cid)?.Realname ?? '',
    Usernamec: loginName(row.Cid),
    Treetitle: folders.get(row.Treeid)?.Title ?? '',
    Deptcode: departments.get(row.Deptid)?.Code ?? '',
    Depttitle: departments.get(row.Deptid)?.Title ?? '',
    Pictype: avatars[i]!.Pictype,
    Picfilename: avatars[i]!.Picfilename,
  }))
}

/** Returns the shares by strangers, who may share thousands of folders, except the one that the chosen folder lies in. */
const foldedShares = (context: ServerContext, userid: number, chosen: number) =>
  sharesOpenTo(context, userid)
    .filter(
      ({ Cid, Treeid }) => !teaches(context, Cid, userid) && !(chosen > 0 && foldersUnder(context, Treeid).includes(chosen)),
    )
    .map(({ ID }) => ID)

const folderNode = ({ ID, Pid, Title, Shareid, children }: Sys): Sharenode => ({
  Idstr: `f_${ID}`,
  ID,
  Pid,
  Title,
  Shareid,
  children: children?.map(folderNode),
})

/** Returns the folders shared with a user, his classes and his other requests, each under a heading unless there are none. */
export function shareTree(context: ServerContext, user: Caller, userid: number, chosen: number): Sharenode[] {
  const { shares, syss } = context.tables
  const own = [...shares.ids({ Userid: userid }), ...shares.ids({ Cid: userid })]
  const requests = sharesForReply(context, user, shares.where({ ID: own }, 'Status, ID DESC'))
  const statuses = new Map(syss.where({ Pid: sysNodes.shareStatuses }).map(({ Vinteger, Title }) => [Vinteger, `（${Title}）`]))
  const nodes = (isIncluded: (request: Share) => boolean, label: (request: Share) => string) =>
    requests
      .filter(isIncluded)
      .map((request) => ({ Idstr: `s_${request.ID}`, Title: label(request) + (statuses.get(request.Status) ?? '') }))

  const folded = foldedShares(context, userid, chosen)
  const isJoin = ({ Askwhat }: Share) => Askwhat === shareKinds.join
  const groups = {
    共享给我的课程: sharedFolders(context, userid, folded).map((folder) => ({
      ...folderNode(folder),
      Folded: folded.includes(folder.Shareid!),
    })),
    我的班级: nodes(isJoin, ({ Depttitle }) => Depttitle),
    别人的共享: nodes(
      (request) => !isJoin(request) && request.Userid === userid,
      ({ Realnamec, Title }) => `${Realnamec}：${Title}`,
    ),
    我的共享: nodes(
      (request) => !isJoin(request) && request.Cid === userid,
      ({ Realname, Title }) => `${Realname}：${Title}`,
    ),
  }
  return Object.entries(groups)
    .map(([Title, children], i) => ({ Idstr: `h_${i}`, Title, children }))
    .filter(({ children }) => children.length)
}
