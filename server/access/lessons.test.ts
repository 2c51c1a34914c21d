/*
 * Calls endpoints to check who can play, study, give, copy, download, change or remove a lesson as
 * its fee, folder, purchases and grants vary. State is set up partly through endpoints and partly
 * straight in the tables, and replies are reduced to a string naming the actions that succeeded,
 * in the order tried. The tests share one server and its people, so each makes its own lesson and
 * ties purchases and grants to that lesson's ID.
 */
import { afterAll, expect, test } from 'vitest'
import { rightRules, rightTypes } from '../../records/authorize'
import { lessonRoot } from '../../records/folders'
import { feeKinds } from '../../records/lesson'
import { newLesson } from '../lessons/itemTree'
import { startTestServer } from '../testing/testServer'

const { context, people, call, close } = await startTestServer()
afterAll(close)
const { administrator, author, student } = people
const { lessons, pays } = context.tables

/**
 * An administrator creates it, so neither the author nor the student has it by authorship.
 */
const platformLesson = () => newLesson(context, { ...administrator, device: 0 }, { Classify: lessonRoot })
const give = (giver: typeof author, ids: number, userid: number) =>
  call(giver, 'selectlesson/insertselectlesson', { body: { ids, userid } })

/**
 * A missing or zero code counts as success: play with code 0 and study with code 1 give 'play'. If
 * all are refused, the result is an empty string.
 */
const succeeded = (replies: Record<string, { code?: number }>) =>
  Object.entries(replies)
    .flatMap(([action, reply]) => (reply.code ? [] : action))
    .join(' ')

async function allowed(id: number) {
  // Each call is awaited before the next starts. `study` must precede `give`, which on success
  // assigns the lesson to the student and could open it to him.
  const replies = {
    play: await call(author, 'lesson/getlesson', { body: { id } }),
    study: await call(student, 'lesson/getlesson', { body: { id } }),
    give: await give(author, id, student.ID),
    copy: await call(author, 'lesson/copylesson', { body: [id], query: { tid: 0 } }),
    download: await call(author, 'lesson/downloadlesson', { body: [id] }),
  }
  return succeeded(replies)
}

// A charged lesson can still be given, so the earlier gifts keep working, but copying requires
// holding it. Classify 0 takes it off the platform, which closes it despite the gifts.
test.each([
  ['stays free', {}, '', 'play study give copy download'],
  ['becomes private', { Classify: 0 }, '', ''],
  ['becomes charged', { Feeid: feeKinds.charged }, '', 'play study give'],
  ['becomes premium', { Feeid: feeKinds.premium }, '', ''],
  ['becomes premium and is bought', { Feeid: feeKinds.premium }, '2999', 'play study give copy download'],
  ['becomes premium and its purchase ends', { Feeid: feeKinds.premium }, '2001', ''],
])('a favourite and assigned lesson %s', async (_, change, Tdate, expected) => {
  const id = platformLesson()
  // Both gifts must come before the change: once the lesson is premium, the author's `give` would
  // be refused and no earlier gift would be left to test.
  for (const { ID } of [author, student]) await give(author, id, ID)
  lessons.update(id, change)
  if (Tdate) pays.insert({ Userid: author.ID, Lessonid: id, Tdate: `${Tdate}-01-01T00:00:00.000Z` })
  expect(await allowed(id)).toBe(expected)
})

test.each([
  ['is valid', '2999', 'study'],
  ['has ended', '2001', ''],
])("a child has a lesson from his parent's purchase while that %s", async (_, year, expected) => {
  const id = platformLesson()
  lessons.update(id, { Feeid: feeKinds.charged })
  pays.insert({ Userid: author.ID, Lessonid: id, Tdate: `${year}-01-01T00:00:00.000Z` })
  expect(succeeded({ study: await call(student, 'lesson/getlesson', { body: { id } }) })).toBe(expected)
})

test('a premium lesson that an administrator assigns is played, and goes no further', async () => {
  const id = platformLesson()
  lessons.update(id, { Feeid: feeKinds.premium })
  // The administrator counts as a giver by role, and an assignment to a student also lets his
  // parent play. The author gains no right to pass it on.
  await give(administrator, id, student.ID)
  expect(await allowed(id)).toBe('play study')
})

const { read, change, remove } = rightTypes
const { allow, forbid } = rightRules
const [past, future] = ['2001-01-01T00:00:00.000Z', '2999-01-01T00:00:00.000Z']

test.each([
  ['foreign', [], ''],
  ['foreign', [{ type: read, rule: allow, fdate: past, tdate: future }], 'play'],
  ['foreign', [{ type: read, rule: allow, tdate: past }], ''],
  ['foreign', [{ type: read, rule: allow, fdate: future }], ''],
  ['foreign', [{ type: read, rule: allow, tablename: 'cartoon' }], ''],
  ['foreign', [{ type: read, rule: allow, userid: people.stranger.ID }], ''],
  [
    'foreign',
    [
      { type: read, rule: allow },
      { type: read, rule: forbid },
    ],
    '',
  ],
  ['foreign', [{ type: change, rule: allow }], 'play change picture'],
  ['foreign', [{ type: remove, rule: allow }], 'remove'],
  ['own', [{ type: read, rule: forbid }], 'change picture remove'],
  ['own', [{ type: change, rule: forbid }], 'play study give copy download remove'],
  ['own', [{ type: remove, rule: forbid }], 'play study give copy download change picture'],
])('%s lesson with the grants %j', async (whose, grants, expected) => {
  const id = newLesson(context, { ...(whose === 'own' ? author : administrator), device: 0 }, {})
  // Refused for a foreign lesson without grants, accepted for the author's own. A later ban on
  // reading stops the author from giving, so 'study' disappears too.
  await give(author, id, student.ID)
  for (const grant of grants)
    await call(administrator, 'sys/insertauthorize', { body: { userid: author.ID, tablename: 'Lesson', did: id, ...grant } })
  // Reading is tried before the writes, and removal comes last, because `picture` still looks up
  // the lesson's row.
  const reading = await allowed(id)
  const writes = {
    change: await call(author, 'lesson/updatelesson', { query: { id0: id }, body: { title: '夏' } }),
    picture: await call(author, 'pic/updatepicture', { query: { id0: lessons.get(id)!.Picid0 }, body: { title: '夏' } }),
    remove: await call(author, 'lesson/deletelessons', { body: [id] }),
  }
  expect(`${reading} ${succeeded(writes)}`.trim()).toBe(expected)
})

test("a grant follows its lesson to a new ID, and shows it in its holder's list", async () => {
  const Did = newLesson(context, { ...administrator, device: 0 }, {})
  context.tables.authorizes.insert({ Userid: author.ID, Tablename: 'lesson', Did, Type: read, Rule: allow })
  // The grant was stored under the old ID, so playing 7000 works only if the renumbering updates
  // the grant too.
  await call(administrator, 'lesson/updatelesson', { query: { id0: Did }, body: { id: 7000 } })
  expect(await allowed(7000)).toBe('play')
  const listed = (who: typeof author) => call(who, 'lesson/getlessons', { body: { id: 7000 } })
  expect([await listed(author), await listed(people.stranger)]).toMatchObject([[{ ID: 7000 }], []])
})

test('a grant to change a lesson copies its pages within it, but not out of it', async () => {
  const lessonOf = (who: typeof author) => newLesson(context, { ...who, device: 0 }, {})
  const [Did, own] = [lessonOf(administrator), lessonOf(author)]
  context.tables.authorizes.insert({ Userid: author.ID, Tablename: 'lesson', Did, Type: change, Rule: allow })
  const page = context.tables.items.insert({ Lid: Did })
  const copyTo = (lessonid: number) => call(author, 'lesson/copyitem', { query: { lessonid }, body: [page] })
  // Code 0 is success. The change grant covers pages inside the lesson, but taking one to the
  // author's own lesson is refused.
  expect([await copyTo(Did), await copyTo(own)]).toMatchObject([{ code: 0 }, { code: 1 }])
})
