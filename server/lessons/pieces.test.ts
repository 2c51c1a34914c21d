import { afterAll, expect, test } from 'vitest'
import { startTestServer } from '../testing/testServer'
import { removeUnfinishedLessons } from './copies'
import { newItem, newLesson } from './itemTree'

const { context, people, call, close } = await startTestServer()
afterAll(close)
const { author, stranger } = people
const { lessons, items } = context.tables

test('while a large lesson is copied and deleted, others are served, and nobody sees half of it', async () => {
  const id = context.store.transaction(() => {
    const user = { ...author, device: 0 }
    const Lid = newLesson(context, user, { Title: '大' })
    for (let page = 0; page < 30; page++) {
      const Pid = newItem(context, user, { Lid })
      for (let n = 0; n < 50; n++) newItem(context, user, { Lid, Pid })
    }
    return Lid
  })
  const own = async () => (await call(author, 'lesson/getlessons', { body: { classify: -1 } })).length
  const answered: string[] = []
  const note = (name: string) => () => answered.push(name)
  async function during(endpoint: string, body: unknown) {
    const work = call(author, endpoint, { body, query: { tid: 0 } }).then(note(endpoint))
    while (!lessons.ids({ Cid: -1 }).length) await call(stranger, 'testtoken')
    await call(stranger, 'lesson/getlessons', { body: {} }).then(note('others'))
    const seen = await own()
    await work
    return [seen, await own()]
  }

  expect(await during('lesson/copylesson', [id])).toEqual([1, 2])
  expect(await during('lesson/deletelessons', [id])).toEqual([1, 1])
  expect(answered).toEqual(['others', 'lesson/copylesson', 'others', 'lesson/deletelessons'])
  expect(items.ids({})).toHaveLength(30 * 51)

  lessons.updateWhere({ Title: '大' }, { Cid: -1 })
  await removeUnfinishedLessons(context)
  expect([...lessons.ids({}), ...items.ids({})]).toEqual([])
})
