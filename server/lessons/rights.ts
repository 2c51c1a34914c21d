import { lessonRoot } from '../../records/folders'
import type { House } from '../house'
import { type Asker, authors, type Call, type Endpoint, everyone, idsOf, refuse } from '../endpoint'
import { foldersUnder, ownerOfFolder } from '../folders'
import type { Row, Table } from '../store'

/** The IDs that a request is about. */
type Touched = (call: Call) => readonly number[]

/** Where requests name what they are about. */
export const inBody =
  (key: string): Touched =>
  ({ body }) =>
    idsOf(body[key])
export const inQuery =
  (key: string): Touched =>
  ({ query }) =>
    idsOf(query[key])
export const listed: Touched = ({ body }) => idsOf(body)

/** The lessons of pages, questions, elements or answers. */
export const lessonsOf = ({ store }: House, items: readonly number[]) =>
  store.db
    .prepare('SELECT DISTINCT Lid FROM item WHERE ID IN (SELECT value FROM json_each(?))')
    .pluck()
    .all(JSON.stringify(items)) as number[]

/** The same for requests that name such an item. */
export const lessonsBy =
  (house: House, items: Touched): Touched =>
  (call) =>
    lessonsOf(house, items(call))

/** Lessons are changed by their authors and by administrators. */
export function mayChange({ store }: House, user: Asker, lessons: readonly number[]) {
  const foreign = 'SELECT 1 FROM lesson WHERE ID IN (SELECT value FROM json_each(?)) AND Cid <> ?'
  return user.Role === 1 || !store.db.prepare(foreign).get(JSON.stringify(lessons), user.ID)
}

/**
 * Lessons are played by whoever wrote or bought them and by those who were given them, with their parents; public ones by
 * everybody, free ones of the platform by all members.
 */
export function mayPlay(house: House, user: Asker, lessons: readonly number[]) {
  if (user.Role === 1) return true
  const closed = `SELECT 1 FROM lesson WHERE ID IN (SELECT value FROM json_each(@lessons)) AND NOT (
    Feeid = 1 OR @ID AND (
      Cid = @ID
      OR Feeid = 0 AND Classify IN (SELECT value FROM json_each(@platform))
      OR ID IN (SELECT Lessonid FROM selectlesson WHERE Userid IN (SELECT ID FROM user WHERE ID = @ID OR Pid = @ID))
      OR ID IN (SELECT Lessonid FROM pay WHERE Userid = @ID AND Tdate > @now)))`
  return !house.store.db.prepare(closed).get({
    ID: user.ID,
    lessons: JSON.stringify(lessons),
    platform: JSON.stringify(foldersUnder(house, lessonRoot)),
    now: new Date().toISOString(),
  })
}

/** What a student gets of pages or questions and their parts: some of a lesson may have been kept from him when it was given. */
export function given<R extends { ID: number; Pid: number }>({ tables }: House, user: Asker, rows: R[]): R[] {
  if (user.Role !== 3) return rows
  const kept = new Set(tables.selectlessons.where({ Userid: user.ID }).flatMap(({ Itemids }) => idsOf(Itemids)))
  return rows.filter(({ ID, Pid }) => !kept.has(ID) && !kept.has(Pid))
}

/** Whoever may play lessons may copy them and take them along, unless their authors protect them. */
export function mayCopy(house: House, user: Asker, lessons: readonly number[]) {
  const guarded = house.tables.lessons.ids({ ID: lessons, Protect: 1 })
  return mayPlay(house, user, lessons) && mayChange(house, user, guarded)
}

/** Everybody files lessons in his own folders, an administrator in all. */
export function checkFolder(house: House, user: Asker, folder: number) {
  if (user.Role !== 1 && folder && ownerOfFolder(house, folder) !== user.ID) refuse('没有权限使用该目录！')
}

/** An endpoint that changes lessons: all of its work is done, or nothing. */
export const changing = (house: House, touched: Touched, answer: Endpoint['answer']): Endpoint => ({
  roles: authors,
  answer: (call) =>
    house.store.whole(() => (mayChange(house, call.user, touched(call)) ? answer(call) : refuse('没有权限修改该课程！'))),
})

/** An endpoint that reads lessons. */
export const playing = (house: House, touched: Touched, answer: Endpoint['answer']): Endpoint => ({
  roles: everyone,
  answer: (call) => (mayPlay(house, call.user, touched(call)) ? answer(call) : refuse('没有权限使用该课程！')),
})

const serversOwn = ['Cid', 'Cdate', 'Lid', 'Pid', 'Picid', 'Picid0', 'Picid1', 'Auid', 'Auid0', 'Vtid']
const administratorsOwn = ['ID', 'Feeid', 'Price', 'Ownerid']

/** What somebody's form may set in a record. Dialogs send more, and only hide from others what administrators decide. */
export function formOf<F extends Row>({ Role }: Asker, table: Table<F>, body: object): Partial<F> {
  const form = table.fields(body) as Row
  for (const field of Role === 1 ? serversOwn : [...serversOwn, ...administratorsOwn]) delete form[field]
  if (Role !== 1 && Number(form.Seq) < 0) delete form.Seq
  return form as Partial<F>
}
