import { lessonRoot } from '../../records/folders'
import type { ServerContext } from '../db/context'
import { type Caller, authors, type Call, type Endpoint, everyone, refuse } from '../http/endpoint'
import { idsOf, type Keys } from '../http/values'
import { foldersUnder, ownerOfFolder } from './folders'
import type { Row, Table } from '../db/store'

/** Returns the IDs that a request is about. */
export type IDReader<C extends Call = Call> = (call: C) => readonly number[]

/** Reads the IDs under one key of the body. */
export const inBody =
  <Key extends string>(key: Key): IDReader<Call<Keys<Key>>> =>
  ({ body }) =>
    idsOf(body[key])

/** Reads the IDs under one key of the query. */
export const inQuery =
  <Key extends string>(key: Key): IDReader<Call<unknown, Key>> =>
  ({ query }) =>
    idsOf(query[key])

/** Reads a body that is itself a list of IDs. */
export const listed: IDReader = ({ body }) => idsOf(body)

/** The lessons of pages, questions, elements or answers. */
export const lessonsOf = ({ store }: ServerContext, items: readonly number[]) =>
  store.db
    .prepare('SELECT DISTINCT Lid FROM item WHERE ID IN (SELECT value FROM json_each(?))')
    .pluck()
    .all(JSON.stringify(items)) as number[]

/** The same for requests that name such an item. */
export const lessonsBy =
  <C extends Call>(context: ServerContext, items: IDReader<C>): IDReader<C> =>
  (call) =>
    lessonsOf(context, items(call))

/** Lessons are changed by their authors and by administrators. */
export function mayChange({ store }: ServerContext, user: Caller, lessons: readonly number[]) {
  const foreign = 'SELECT 1 FROM lesson WHERE ID IN (SELECT value FROM json_each(?)) AND Cid <> ?'
  return user.Role === 1 || !store.db.prepare(foreign).get(JSON.stringify(lessons), user.ID)
}

/**
 * Lessons are played by whoever wrote or bought them and by those who were given them, with their parents; public ones by
 * everybody, free ones of the platform by all members.
 */
export function mayPlay(context: ServerContext, user: Caller, lessons: readonly number[]) {
  if (user.Role === 1) return true
  const closed = `SELECT 1 FROM lesson WHERE ID IN (SELECT value FROM json_each(@lessons)) AND NOT (
    Feeid = 1 OR @ID AND (
      Cid = @ID
      OR Feeid = 0 AND Classify IN (SELECT value FROM json_each(@platform))
      OR ID IN (SELECT Lessonid FROM selectlesson WHERE Userid IN (SELECT ID FROM user WHERE ID = @ID OR Pid = @ID))
      OR ID IN (SELECT Lessonid FROM pay WHERE Userid = @ID AND Tdate > @now)))`
  return !context.store.db.prepare(closed).get({
    ID: user.ID,
    lessons: JSON.stringify(lessons),
    platform: JSON.stringify(foldersUnder(context, lessonRoot)),
    now: new Date().toISOString(),
  })
}

/** What a student gets of pages or questions and their parts: some of a lesson may have been kept from him when it was given. */
export function visibleToStudent<R extends { ID: number; Pid: number }>({ tables }: ServerContext, user: Caller, rows: R[]): R[] {
  if (user.Role !== 3) return rows
  const kept = new Set(tables.selectlessons.where({ Userid: user.ID }).flatMap(({ Itemids }) => idsOf(Itemids)))
  return rows.filter(({ ID, Pid }) => !kept.has(ID) && !kept.has(Pid))
}

/** Whoever may play lessons may copy them and take them along, unless their authors protect them. */
export function mayCopy(context: ServerContext, user: Caller, lessons: readonly number[]) {
  const guarded = context.tables.lessons.ids({ ID: lessons, Protect: 1 })
  return mayPlay(context, user, lessons) && mayChange(context, user, guarded)
}

/** Everybody files lessons in his own folders, an administrator in all. */
export function checkFolder(context: ServerContext, user: Caller, folder: number) {
  if (user.Role !== 1 && folder && ownerOfFolder(context, folder) !== user.ID) refuse('没有权限使用该目录！')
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
      mayChange(context, call.user, lessonIDs(call)) ? handler(call) : refuse('没有权限修改该课程！'),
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

const serversOwn = ['Cid', 'Cdate', 'Lid', 'Pid', 'Picid', 'Picid0', 'Picid1', 'Auid', 'Auid0', 'Vtid']
const administratorsOwn = ['ID', 'Feeid', 'Price', 'Ownerid']

/** What somebody's form may set in a record. Dialogs send more, and only hide from others what administrators decide. */
export function writableFields<F extends Row>({ Role }: Caller, table: Table<F>, body: object): Partial<F> {
  const form = table.fields(body) as Row
  for (const field of Role === 1 ? serversOwn : [...serversOwn, ...administratorsOwn]) delete form[field]
  if (Role !== 1 && Number(form.Seq) < 0) delete form.Seq
  return form as Partial<F>
}
