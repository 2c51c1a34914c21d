import { afterAll, afterEach, expect, test, vi } from 'vitest'
import { rightRules, rightTypes } from '../../records/authorize'
import { lessonRoot } from '../../records/folders'
import { feeKinds } from '../../records/lesson'
import { startTestServer } from '../testing/testServer'
import { removeExpiredLessons } from './soldLessons'

const { context, people, call, close } = await startTestServer()
afterAll(close)
afterEach(() => void vi.useRealTimers())
const { authorizes, items, lessons, pays } = context.tables

test('a deleted lesson leaves everybody but its buyers, and goes when the last one has had his time', async () => {
  const { administrator, author, stranger, strangerStudent, student } = people
  const [sold, unsold] = ['春晓', '咏鹅'].map((Title) =>
    lessons.insert({ Title, Cid: author.ID, Classify: lessonRoot, Feeid: feeKinds.public }),
  ) as [number, number]
  items.insert({ Lid: sold })
  const day = (days: number) => new Date(Date.now() + days * 86_400_000).toISOString()
  for (const [Userid, Tdate] of [
    [stranger.ID, day(300)],
    [student.ID, day(-1)],
  ] as const)
    pays.insert({ Userid, Lessonid: sold, Tdate })
  authorizes.insert({ Tablename: 'lesson', Did: sold, Userid: student.ID, Type: rightTypes.read, Rule: rightRules.allow })

  expect(await call(author, 'lesson/getdeletioneffects', { body: [sold, unsold] })).toEqual({ buyers: 1, results: 0 })
  expect(await call(author, 'lesson/deletelessons', { body: [sold, unsold] })).toMatchObject({ msg: '删除了2门课程！' })
  const listed = (who: typeof author) => call(who, 'lesson/getlessons', { body: { classify: -1 } })
  expect([await listed(author), await listed(administrator)]).toEqual([[], []])
  const open = async (who: typeof author) => (await call(who, 'lesson/getlesson', { body: { id: sold } })).Title
  expect(await Promise.all([author, student, stranger, strangerStudent].map(open))).toEqual([
    undefined,
    undefined,
    '春晓',
    '春晓',
  ])
  const bought = await call(stranger, 'pay/getpays', { body: { userid: stranger.ID }, query: { valid: 1, which: 'lesson' } })
  expect(bought).toMatchObject([{ Ltitle: '春晓' }])

  await removeExpiredLessons(context)
  expect(lessons.ids({})).toEqual([sold])
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse(day(301)) })
  await removeExpiredLessons(context)
  expect([...lessons.ids({}), ...items.ids({})]).toEqual([])
})
