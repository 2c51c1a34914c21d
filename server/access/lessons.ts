// Permissions on lessons: who may play, change and copy them. What may a student read? See `mayPlay` and `visibleToStudent`.
import { lessonRoot } from '../../records/folders'
import { feeKinds } from '../../records/lesson'
import { roles } from '../../records/user'
import type { ServerContext } from '../db/context'
import { type Caller, authors, type Call, type Endpoint, everyone, refuse } from '../http/endpoint'
import type { IDReader } from '../http/idReaders'
import { idsOf } from '../http/values'
import { foldersUnder, ownerOfFolder } from '../db/folderTrees'
import type { Row, Table } from '../db/store'

/** Returns the lessons that items belong to: the permissions on an item are those on its lesson. */
export const lessonsOf = ({ store }: ServerContext, items: readonly number[]) =>
  store.db
    .prepare('SELECT DISTINCT Lid FROM item WHERE ID IN (SELECT value FROM json_each(?))')
    .pluck()
    .all(JSON.stringify(items)) as number[]

/** Turns a reader of item IDs into a reader of the IDs of their lessons. */
export const lessonsBy =
  <C extends Call>(context: ServerContext, items: IDReader<C>): IDReader<C> =>
  (call) =>
    lessonsOf(context, items(call))

/** Lessons are changed by their authors and by administrators. */
export function mayChangeLessons({ store }: ServerContext, user: Caller, lessons: readonly number[]) {
  const foreign = 'SELECT 1 FROM lesson WHERE ID IN (SELECT value FROM json_each(?)) AND Cid <> ?'
  return user.Role === roles.administrator || !store.db.prepare(foreign).get(JSON.stringify(lessons), user.ID)
}

/**
 * Everybody may play public lessons. A member may also play the platform's free lessons, those he wrote or bought, and those
 * assigned to him or to one of his students.
 */
export function mayPlay(context: ServerContext, user: Caller, lessons: readonly number[]) {
  if (user.Role === roles.administrator) return true
  const forbidden = `SELECT 1 FROM lesson WHERE ID IN (SELECT value FROM json_each(@lessons)) AND NOT (
    Feeid = ${feeKinds.public} OR @ID AND (
      Cid = @ID
      OR Feeid = ${feeKinds.free} AND Classify IN (SELECT value FROM json_each(@platform))
      OR ID IN (SELECT Lessonid FROM selectlesson WHERE Userid IN (SELECT ID FROM user WHERE ID = @ID OR Pid = @ID))
      OR ID IN (SELECT Lessonid FROM pay WHERE Userid = @ID AND Tdate > @now)))`
  return !context.store.db.prepare(forbidden).get({
    ID: user.ID,
    lessons: JSON.stringify(lessons),
    platform: JSON.stringify(foldersUnder(context, lessonRoot)),
    now: new Date().toISOString(),
  })
}

/**
 * Returns the items that a student may read: single pages or questions can be withheld when a lesson is assigned, and their
 * elements and answers with them. Other roles get all rows.
 */
export function visibleToStudent<R extends { ID: number; Pid: number }>({ tables }: ServerContext, user: Caller, rows: R[]): R[] {
  if (user.Role !== roles.student) return rows
  const withheld = new Set(tables.selectlessons.where({ Userid: user.ID }).flatMap(({ Itemids }) => idsOf(Itemids)))
  return rows.filter(({ ID, Pid }) => !withheld.has(ID) && !withheld.has(Pid))
}

/** Whoever may play lessons may copy and export them, unless their authors protect them. */
export function mayCopy(context: ServerContext, user: Caller, lessons: readonly number[]) {
  const protectedIDs = context.tables.lessons.ids({ ID: lessons, Protect: 1 })
  return mayPlay(context, user, lessons) && mayChangeLessons(context, user, protectedIDs)
}

/** Everybody files lessons in his own folders, an administrator in all. */
export function checkFilesInFolder(context: ServerContext, user: Caller, folder: number) {
  if (user.Role !== roles.administrator && folder && ownerOfFolder(context, folder) !== user.ID) refuse('没有权限使用该目录！')
}

/**
 * An endpoint that changes lessons, in one transaction. A handler without a type of its own sees the key that `lessonIDs`
 * reads.
 */
export const editsLesson = <Read extends Call, Handled extends Call = Read>(
  context: ServerContext,
  lessonIDs: IDReader<Read>,
  handler: (call: Handled) => unknown,
): Endpoint => ({
  roles: authors,
  handler: (call: Read & Handled) =>
    context.store.transaction(() =>
      mayChangeLessons(context, call.user, lessonIDs(call)) ? handler(call) : refuse('没有权限修改该课程！'),
    ),
})

/** An endpoint that reads lessons, for those who may play them. */
export const readsLesson = <Read extends Call, Handled extends Call = Read>(
  context: ServerContext,
  lessonIDs: IDReader<Read>,
  handler: (call: Handled) => unknown,
): Endpoint => ({
  roles: everyone,
  handler: (call: Read & Handled) =>
    mayPlay(context, call.user, lessonIDs(call)) ? handler(call) : refuse('没有权限使用该课程！'),
})

const serverOnlyFields = ['Cid', 'Cdate', 'Lid', 'Pid', 'Picid', 'Picid0', 'Picid1', 'Auid', 'Auid0', 'Vtid']
const administratorOnlyFields = ['ID', 'Feeid', 'Price', 'Ownerid']

/** Returns the fields of a body that the caller may write. Dialogs send more: they only hide the administrators' fields. */
export function writableFields<F extends Row>({ Role }: Caller, table: Table<F>, body: object): Partial<F> {
  const form = table.fields(body) as Row
  for (const field of Role === roles.administrator ? serverOnlyFields : [...serverOnlyFields, ...administratorOnlyFields])
    delete form[field]
  if (Role !== roles.administrator && Number(form.Seq) < 0) delete form.Seq
  return form as Partial<F>
}
