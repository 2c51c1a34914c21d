// Permissions on lessons: who may play, change and copy them. What may a student read? See `mayPlay` and `visibleToStudent`.
import { rightTypes } from '../../records/authorize'
import { lessonRoot } from '../../records/folders'
import { feeKinds, feesFor, lessonTypes } from '../../records/lesson'
import { maxLessonCharacters, maxLessonItems } from '../../records/limits'
import { roles } from '../../records/user'
import type { ServerContext } from '../db/context'
import { type Caller, authors, type Call, type Endpoint, everyone, refuse } from '../http/endpoint'
import type { IDReader } from '../http/idReaders'
import { idsOf } from '../http/values'
import { foldersUnderSql, ownerOfFolder } from '../db/folderTrees'
import type { Row, Table } from '../db/store'
import { opensFolderTo } from './classes'
import { isAllowed, isForbidden } from './grants'

/** Returns the lessons that items belong to: the permissions on an item are those on its lesson. */
export const lessonsOf = ({ store }: ServerContext, items: readonly number[]) =>
  store.db
    .prepare('SELECT DISTINCT Lid FROM item WHERE ID IN (SELECT value FROM json_each(?))')
    .pluck()
    .all(JSON.stringify(items)) as number[]

/** Turns a reader of item IDs into a reader of the IDs of their lessons. With no ID there would be no right to check. */
export const lessonsBy =
  <C extends Call>(context: ServerContext, items: IDReader<C>): IDReader<C> =>
  (call) => {
    const ids = items(call)
    return ids.length ? lessonsOf(context, ids) : refuse('请求格式错误！')
  }

/*
 * The rule, as SQL conditions on the lesson `l` and a user `u`. Each list holds alternatives, and a new way to a lesson is
 * one more clause. Nothing is stored as granted, so a lesson that changes its fee or its folder closes at once.
 */
const anyOf = (...clauses: string[]) => `(${clauses.map((clause) => `(${clause})`).join(' OR ')})`
const onPlatform = `l.Classify IN (${foldersUnderSql(lessonRoot)})`

/** A grant that forbids outweighs every way to a lesson. It doesn't bind administrators. */
const unlessForbidden = (u: string, type: number, condition: string) =>
  anyOf(`${u}.Role = ${roles.administrator}`, `${condition} AND NOT ${isForbidden(`${u}.ID`, type)}`)

/** The user has the lesson in his own right: he may play, give and copy it. A guest's ID is 0. */
const holds = (u: string) =>
  anyOf(
    `l.Feeid IN (${feesFor('everybody')})`,
    `${u}.Role = ${roles.administrator}`,
    `${u}.ID AND l.Cid = ${u}.ID`,
    `${u}.ID AND l.Feeid IN (${feesFor('members')}) AND ${onPlatform}`,
    `${u}.ID AND EXISTS (SELECT 1 FROM pay WHERE Lessonid = l.ID AND Userid = ${u}.ID AND Tdate > @now)`,
  )

/** The user may give the lesson to students, keep it as a favourite and put it into films. */
const gives = (u: string) =>
  unlessForbidden(u, rightTypes.read, anyOf(holds(u), `l.Feeid = ${feeKinds.charged} AND ${onPlatform}`))

/** Selects the users who share with `me` a folder of their favourites that holds the lesson. */
const sharers = `SELECT share.Cid FROM share CROSS JOIN selectlesson kept ON kept.Userid = share.Cid AND kept.Lessonid = l.ID
  WHERE ${opensFolderTo('me.ID')} AND kept.Treeid IN (${foldersUnderSql('share.Treeid')})`

/** Each query selects the users who passed the lesson on to `me`. That counts for as long as one of them may give it. */
const givers = [
  // A favourite, or an assignment to him or to one of his students: given by the family's author, or by an administrator.
  `SELECT value FROM user holder CROSS JOIN selectlesson s ON s.Userid = holder.ID AND s.Lessonid = l.ID,
    json_each(json_array(iif(holder.Pid, holder.Pid, holder.ID), s.Giverid)) WHERE (holder.ID = me.ID OR holder.Pid = me.ID)
    AND (key = 0 OR value IN (SELECT ID FROM user WHERE Role = ${roles.administrator}))`,
  // A film of his or of one of his students: made by the family's author.
  `SELECT iif(holder.Pid, holder.Pid, holder.ID) FROM user holder CROSS JOIN film f ON f.Userid = holder.ID
    WHERE (holder.ID = me.ID OR holder.Pid = me.ID) AND instr(',' || f.Lids || ',', ',' || l.ID || ',')`,
  sharers,
  // His parent, for what that one has bought.
  `SELECT pay.Userid FROM user child CROSS JOIN pay ON pay.Userid = child.Pid AND pay.Lessonid = l.ID
    WHERE child.ID = me.ID AND pay.Tdate > @now`,
]

const plays = anyOf(
  holds('me'),
  isAllowed('me.ID', rightTypes.read),
  isAllowed('me.ID', rightTypes.change),
  `me.ID AND EXISTS (SELECT 1 FROM user giver WHERE giver.ID IN (${givers.join(' UNION ALL ')}) AND ${gives('giver')})`,
)

/** Lessons are changed and removed by their authors, by administrators, and by those to whom a grant allows it. */
const manages = (type: number) => unlessForbidden('me', type, anyOf('l.Cid = me.ID', isAllowed('me.ID', type)))

type Person = Pick<Caller, 'ID' | 'Role'>

/** Returns those of the lessons for which the condition does not hold for the caller, `me`. Unknown IDs are left out. */
function failing({ store }: ServerContext, { ID, Role }: Person, lessons: readonly number[], condition: string) {
  const sql = `SELECT l.ID FROM (SELECT @ID AS ID, @Role AS Role) me, lesson l
    WHERE l.ID IN (SELECT value FROM json_each(@lessons)) AND NOT ${condition}`
  const values = { ID, Role, lessons: JSON.stringify(lessons), now: new Date().toISOString() }
  return store.db.prepare(sql).pluck().all(values) as number[]
}

export const mayChangeLessons = (context: ServerContext, user: Caller, lessons: readonly number[]) =>
  !failing(context, user, lessons, manages(rightTypes.change)).length

export const mayRemoveLessons = (context: ServerContext, user: Caller, lessons: readonly number[]) =>
  !failing(context, user, lessons, manages(rightTypes.remove)).length

/** Returns those of the lessons that the user may not play. */
export const closedLessons = (context: ServerContext, user: Person, lessons: readonly number[]) =>
  failing(context, user, lessons, unlessForbidden('me', rightTypes.read, plays))

export const mayPlay = (context: ServerContext, user: Caller, lessons: readonly number[]) =>
  !closedLessons(context, user, lessons).length

/** The title in the place of a withdrawn lesson's own. */
const withdrawnTitle = '已收回的课程'

/**
 * Returns the lessons of a list that belongs to the `holder`: a folder, film, record or purchase. It still has the lessons that
 * were withdrawn since, but shows neither their titles nor their covers, which may be newer than what he knew. A list to play
 * from has no use for them: a student doesn't get them there.
 */
export function heldLessons(context: ServerContext, user: Caller, holder: number, ids: readonly number[], toPlay = false) {
  const { lessons, users } = context.tables
  const isKnown = anyOf(unlessForbidden('me', rightTypes.read, plays), onPlatform, 'me.ID AND l.Ownerid = me.ID')
  const people = [user, ...users.where({ ID: holder })]
  const withdrawn = people.reduce((hidden, person) => failing(context, person, hidden, isKnown), ids)
  const hidden = { Title: withdrawnTitle, Content: '', Picid0: 0, Picid1: 0 }
  const shown = toPlay && user.Role === roles.student ? ids.filter((id) => !withdrawn.includes(id)) : ids
  return lessons.where({ ID: shown }).map((lesson) => (withdrawn.includes(lesson.ID) ? { ...lesson, ...hidden } : lesson))
}

/** Returns whether the caller may assign the lessons, keep them as favourites or put them into films. */
export const mayGive = (context: ServerContext, user: Caller, lessons: readonly number[]) =>
  !failing(context, user, lessons, gives('me')).length

/** The platform's charged and premium lessons are for sale, except to a user who would still be forbidden to play them. */
export function mayBuy(context: ServerContext, user: Caller, lessons: readonly number[]) {
  const forSale = `l.Feeid IN (${feesFor('buyers')}) AND ${onPlatform}`
  return !failing(context, user, lessons, unlessForbidden('me', rightTypes.read, forSale)).length
}

/** Returns the IDs of the lessons whose `Content` the caller may not read: in a writing lesson it is the lesson itself. */
export const withSecretContent = (context: ServerContext, user: Caller, ids: readonly number[]) =>
  new Set(closedLessons(context, user, context.tables.lessons.ids({ ID: ids, Type: lessonTypes.writing })))

/** Selects the assignments of a student in which pages were withheld, unless the others were deleted since. */
const withholdingSql = `SELECT Itemids FROM selectlesson WHERE Userid = ? AND Itemids <> '' AND EXISTS (
  SELECT 1 FROM item WHERE Lid = Lessonid AND Pid = 0 AND NOT instr(',' || Itemids || ',', ',' || item.ID || ','))`

/**
 * Returns the IDs of the pages or questions that were withheld from a student when his lessons were assigned. A choice that
 * would leave him nothing of a lesson doesn't count.
 */
export const withheldItems = ({ store }: ServerContext, user: Pick<Caller, 'ID' | 'Role'>) =>
  user.Role === roles.student ? (store.db.prepare(withholdingSql).pluck().all(user.ID) as string[]).flatMap(idsOf) : []

/** Returns the items that a user may read: all but those withheld from him, and their elements and answers. */
export function visibleToStudent<R extends { ID: number; Pid: number }>(
  context: ServerContext,
  user: Pick<Caller, 'ID' | 'Role'>,
  rows: R[],
): R[] {
  const withheld = new Set(withheldItems(context, user))
  return rows.filter(({ ID, Pid }) => !withheld.has(ID) && !withheld.has(Pid))
}

const copies = (u: string) => unlessForbidden(u, rightTypes.read, holds(u))

/** Whoever holds lessons may copy and export them, unless their authors protect them. */
export function mayCopy(context: ServerContext, user: Caller, lessons: readonly number[], held = copies('me')) {
  const protectedIDs = context.tables.lessons.ids({ ID: lessons, Protect: 1 })
  return !failing(context, user, lessons, held).length && mayChangeLessons(context, user, protectedIDs)
}

const downloads = anyOf(
  `me.Role <> ${roles.student} AND ${holds('me')}`,
  `EXISTS (SELECT 1 FROM user giver WHERE giver.ID IN (${sharers}) AND ${copies('giver')})`,
)

/** Lessons of a shared folder may be downloaded if their giver may copy them. Students download no others. */
export const mayDownload = (context: ServerContext, user: Caller, lessons: readonly number[]) =>
  mayCopy(context, user, lessons, unlessForbidden('me', rightTypes.read, downloads))

/** Everybody files lessons in his own folders, an administrator in all. No list would show them in a folder that is gone. */
export function checkFilesInFolder(context: ServerContext, user: Caller, folder: number) {
  if (folder && !context.tables.syss.ids({ ID: folder, Dir: 1 }).length) refuse('没有找到目录！')
  if (user.Role !== roles.administrator && folder && ownerOfFolder(context, folder) !== user.ID) refuse('没有权限使用该目录！')
}

export const lessonTooLarge = '这一课的内容太多，请把它分成几课！'

/** Refuses a change after which a lesson would be too large to be opened. */
export function checkLessonSize({ store, tables }: ServerContext, lesson: number) {
  const texts = Object.entries(tables.items.blank).flatMap(([field, blank]) =>
    typeof blank === 'string' ? `length(i."${field}")` : [],
  )
  const spoken = `(SELECT total(length(Txt)) FROM audio a WHERE a.ID IN (i.Auid, i.Auid0))`
  const sql = `SELECT count(*) AS items, total(${texts.join(' + ')} + ${spoken}) AS characters FROM item i WHERE Lid = ?`
  const { items, characters } = store.db.prepare(sql).get(lesson) as { items: number; characters: number }
  if (items > maxLessonItems || characters > maxLessonCharacters) refuse(lessonTooLarge)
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
    context.store.transaction(() => {
      const lessons = lessonIDs(call)
      if (!mayChangeLessons(context, call.user, lessons)) refuse('没有权限修改该课程！')
      const reply = handler(call)
      for (const lesson of lessons) checkLessonSize(context, lesson)
      return reply
    }),
})

/** Refuses to open a lesson. A child may have tapped one that was taken back or deleted a moment before. */
export const refuseLesson = ({ Role }: Caller, reason = '没有权限使用该课程！') =>
  refuse(Role === roles.student ? '这一课现在打不开，选别的课吧！' : reason)

/** An endpoint that reads lessons, for those who may play them. */
export const readsLesson = <Read extends Call, Handled extends Call = Read>(
  context: ServerContext,
  lessonIDs: IDReader<Read>,
  handler: (call: Handled) => unknown,
): Endpoint => ({
  roles: everyone,
  handler: (call: Read & Handled) => (mayPlay(context, call.user, lessonIDs(call)) ? handler(call) : refuseLesson(call.user)),
})

const serverOnlyFields = ['Cid', 'Cdate', 'Lid', 'Pid', 'Picid', 'Picid0', 'Picid1', 'Auid', 'Auid0', 'Vtid']
export const administratorOnlyFields = ['ID', 'Feeid', 'Price', 'Ownerid'] as const

/** Returns the fields of a body that the caller may write. Dialogs send more: they only hide the administrators' fields. */
export function writableFields<F extends Row>({ Role }: Caller, table: Table<F>, body: object): Partial<F> {
  const form = table.fields(body) as Row
  for (const field of Role === roles.administrator ? serverOnlyFields : [...serverOnlyFields, ...administratorOnlyFields])
    delete form[field]
  if (Role !== roles.administrator && Number(form.Seq) < 0) delete form.Seq
  return form as Partial<F>
}
