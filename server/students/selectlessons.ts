import { favouriteRoot } from '../../records/folders'
import type { Lesson } from '../../records/lesson'
import { fieldsOf } from '../../records/record'
import { contains } from '../../records/search'
import { type Selectlesson, selectlessonReplyFields } from '../../records/selectlesson'
import type { ServerContext } from '../db/context'
import { authors, type Call, done, type Endpoints, members, refuse, transactional } from '../http/endpoint'
import { BatchedList } from '../http/largeReplies'
import { idsOf, int, type Keys } from '../http/values'
import { favouriteRootsOf, folderTree, ownerOfFolder } from '../db/folderTrees'
import { sharersOf } from '../access/classes'
import { closedLessons, heldLessons, mayGive } from '../access/lessons'
import { lessonsForReply } from '../lessons/replies'
import { doneWithPresent, presentLessons } from '../lessons/unfinished'
import { actsFor } from '../access/users'
import { checkReadsFolders } from '../access/sys'
import { roles } from '../../records/user'
import { sharedFolders } from './sharedFolders'

/** A request about the lessons in a user's folders. */
type FolderCall = Call<
  Keys<'userid' | 'treeid' | 'ids' | 'ltitle' | 'ltype' | 'id' | 'itemids' | 'itemids0'>,
  'userid' | 'treeid' | 'id0'
>

/** Returns the fields of a lesson that replies add to its row in a folder. */
function lessonFieldsOf(lesson: Lesson): typeof selectlessonReplyFields {
  const all: Record<string, unknown> = { ...lesson, Ltitle: lesson.Title, Ltype: lesson.Type }
  return Object.fromEntries(
    fieldsOf(selectlessonReplyFields).map((field) => [field, all[field]]),
  ) as typeof selectlessonReplyFields
}

/** Lessons in users' folders: an author's favourites, and the lessons that he assigned to his students. */
export function favouriteEndpoints(context: ServerContext): Endpoints {
  const { tables } = context
  const { selectlessons } = tables

  /** Returns the ID of the user whose folders a request is about; refuses if the caller may not act for him. */
  function targetUser({ user, body, query }: FolderCall): number {
    const id = Number(body.userid ?? query.userid ?? user.ID)
    return actsFor(context, user, id) ? id : refuse('没有权限！')
  }

  /** Returns the rows of a folder. Of one that is shared with the caller, they are those whose lessons he may play. */
  function rowsIn(call: FolderCall, folder: number) {
    const sharers = folder > 0 ? sharersOf(context, call.user, folder) : []
    if (!sharers.length) return selectlessons.where({ Userid: targetUser(call), ...(folder < 0 ? {} : { Treeid: folder }) })
    const rows = selectlessons.where({ Userid: [call.user.ID, ...sharers], Treeid: folder })
    const lessonIDs = rows.map((row) => row.Lessonid)
    const closed = new Set(closedLessons(context, call.user, lessonIDs))
    return rows.filter((row) => !closed.has(row.Lessonid))
  }

  /** Returns the lessons of one folder, or of all folders if `treeid` is missing or negative. */
  function getSelectlessons(call: FolderCall) {
    const { ltitle = '', ltype } = call.body
    const folder = Number(call.query.treeid || -1)
    const rows = new Map(rowsIn(call, folder).map((row) => [row.ID, row]))
    const [holder = 0] = [...rows.values()].map(({ Userid }) => Userid)
    function read(ids: number[], isFirst: boolean) {
      const part = ids.map((id) => rows.get(id)!)
      const lessonIDs = part.map((row) => row.Lessonid)
      const found = heldLessons(context, call.user, holder, lessonIDs, true).filter(
        ({ Title, Type }) => contains(Title, String(ltitle)) && (!ltype || Type === Number(ltype)),
      )
      const lessonFields = new Map(lessonsForReply(context, found).map((lesson) => [lesson.ID, lessonFieldsOf(lesson)]))
      const replies: Selectlesson[] = part
        .filter((row) => lessonFields.has(row.Lessonid))
        .map((row) => ({ ...lessonFields.get(row.Lessonid)!, ...row }))
      if (isFirst && replies[0]) replies[0].treeidbak = folder
      return replies
    }
    return new BatchedList([...rows.keys()], read)
  }

  /** Puts lessons into a folder. A user has each lesson once, from whoever gave it last. */
  function putInFolder(call: FolderCall, ids: readonly number[], gift: Partial<Selectlesson> = {}) {
    const { user, body } = call
    const [Userid, Treeid] = [targetUser(call), Number(body.treeid) || 0]
    const mayUse = user.Role === roles.administrator ? context.tables.syss.get(Treeid) : ownerOfFolder(context, Treeid) === Userid
    if (Treeid && !mayUse) refuse('没有权限使用该目录！')
    const present = new Map(selectlessons.where({ Userid, Lessonid: ids }).map((row) => [row.Lessonid, row.ID]))
    for (const Lessonid of ids) {
      const id = present.get(Lessonid)
      if (id) selectlessons.update(id, { Treeid, ...gift })
      else selectlessons.insert({ Userid, Lessonid, Treeid, ...gift })
    }
  }

  function insertSelectlesson(call: FolderCall) {
    const ticked = idsOf(call.body.ids)
    // Unknown IDs are dropped: they would grant access to lessons that are created later.
    const ids = presentLessons(context, call.user, ticked)
    if (!mayGive(context, call.user, ids)) refuse('没有权限使用该课程！')
    putInFolder(call, ids, { Giverid: call.user.ID })
    return doneWithPresent('选择', ids, ticked)
  }

  function moveSelectlesson(call: FolderCall) {
    const ids = idsOf(call.body.ids)
    const present = selectlessons.where({ Userid: targetUser(call), Lessonid: ids }).map((row) => row.Lessonid)
    putInFolder(call, present)
    return doneWithPresent('移动', present, ids)
  }

  function deleteSelectlessons({ user, body }: FolderCall) {
    const rows = selectlessons.where({ ID: idsOf(body) })
    if (!rows.every((row) => actsFor(context, user, row.Userid))) refuse('没有权限！')
    selectlessons.remove(rows.map((row) => row.ID))
    return done(`移除了${rows.length}门课程！`)
  }

  /** Returns an assignment of somebody the caller acts for. */
  function rowOrRefuse({ user }: Call, id: unknown) {
    const row = selectlessons.get(int(id))
    return row && actsFor(context, user, row.Userid) ? row : refuse('找不到所选的课程！')
  }

  function getSelectlesson(call: FolderCall): Selectlesson {
    const row = rowOrRefuse(call, call.body.id)
    const [lesson] = lessonsForReply(context, heldLessons(context, call.user, row.Userid, [row.Lessonid]))
    return { ...lessonFieldsOf(lesson!), ...row }
  }

  /**
   * Sets the items that the student does not get. With `itemids0`, the list that the teacher changed, only his changes are made:
   * another teacher may have withheld others meanwhile.
   */
  function updateSelectlesson(call: FolderCall) {
    const row = rowOrRefuse(call, call.query.id0)
    if (call.body.itemids === undefined) return done()
    const [wanted, before] = [idsOf(call.body.itemids), idsOf(call.body.itemids0 ?? row.Itemids)]
    const kept = idsOf(row.Itemids).filter((id) => wanted.includes(id) || !before.includes(id))
    const added = wanted.filter((id) => !before.includes(id))
    const withheld = new Set([...kept, ...added])
    const items = context.tables.items.ids({ Lid: row.Lessonid, Pid: 0 })
    // Together with what another window has withheld, it may be all of them.
    if (items.length && items.every((id) => withheld.has(id))) refuse('至少给学生留一道题！')
    selectlessons.update(row.ID, { Itemids: [...withheld].join() })
    return done()
  }

  /** Returns the folders of a user's favourites, then those shared with him. */
  function getSharetrees(call: FolderCall) {
    const userid = targetUser(call)
    const roots = favouriteRootsOf(context, userid)
    for (const root of roots) checkReadsFolders(context, call.user, root)
    const isPlatforms = roots.includes(favouriteRoot)
    const shared = sharedFolders(context, userid).filter(({ ID }) => !isPlatforms || ownerOfFolder(context, ID))
    return [...roots.flatMap((root, i) => folderTree(context, root, { withHeadings: !i })), ...shared]
  }

  return {
    'share/getsharetrees1': { roles: members, handler: getSharetrees },
    'selectlesson/getselectlessons': { roles: members, handler: getSelectlessons },
    'selectlesson/getselectlesson': { roles: members, handler: getSelectlesson },
    'selectlesson/updateselectlesson': transactional(context, authors, updateSelectlesson),
    'selectlesson/insertselectlesson': transactional(context, authors, insertSelectlesson),
    'selectlesson/moveselectlesson': transactional(context, authors, moveSelectlesson),
    'selectlesson/deleteselectlessons': transactional(context, authors, deleteSelectlessons),
  }
}
