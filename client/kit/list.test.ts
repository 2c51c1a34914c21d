import { beforeEach, expect, test, vi } from 'vitest'
import type { PageQuery } from '../../records/record'
import type { Row } from './list'

const answers: string[] = []
const messages = {
  askAbout: vi.fn(async () => answers.shift()),
  nameOf: ({ Title }: { Title: string }) => Title,
  notifyResult: vi.fn(),
  notifySuccess: vi.fn(),
  notifyError: vi.fn(),
  notifyWarning: vi.fn(),
}
vi.mock('./messages', () => messages)
class Refused extends Error {}
vi.mock('../core/api/http', () => ({ isReported: (error: unknown) => error instanceof Refused }))
const { useList } = await import('./list')

let stored: { ID: number; Title: string }[]
const remove = vi.fn(async (id: number) => {
  stored = stored.filter(({ ID }) => ID !== id)
  return { code: 0 }
})
const open = () =>
  useList({ filter: { Title: '' }, load: async () => stored, remove, removeAll: async () => ({ code: 0 }), pagesize: 2 })
const ids = (rows: { ID: number }[]) => rows.map(({ ID }) => ID)

beforeEach(() => {
  stored = [1, 2, 3, 4, 5].map((ID) => ({ ID, Title: `第${6 - ID}课` }))
  vi.clearAllMocks()
})

test('ticks stay by ID over pages and reloads, in the order ticked, until a search', async () => {
  const list = open()
  await list.load()
  list.currentPage = 2
  list.tick([list.rows[1]!])
  list.currentPage = 1
  list.tick(list.rows)
  stored = stored.filter(({ ID }) => ID !== 2).map((row) => ({ ...row, Title: '新' }))
  await list.load()
  expect(list.ticked).toEqual([stored[2], stored[0]])

  await list.handleSearch()
  expect(list.ticked).toEqual([])
  await list.handleMulDelete()
  expect(messages.notifyWarning).toHaveBeenCalledWith('请选择一条记录！')
})

test('a delete walk skips what is declined and stands still where it is closed', async () => {
  const list = open()
  await list.load()
  list.tick(stored.slice(0, 4))
  answers.push('yes', 'no', 'closed')
  await list.handleMulDelete()
  expect(messages.askAbout.mock.calls).toMatchObject([1, 2, 3].map((ID) => ['删除', { ID }]))
  expect(remove.mock.calls).toEqual([[1]])
  expect([ids(list.pvData), ids(list.ticked)]).toEqual([
    [2, 3, 4, 5],
    [3, 4],
  ])

  answers.push('no', 'yes')
  await list.handleMulDelete()
  expect([ids(list.pvData), ids(list.ticked)]).toEqual([[2, 3, 5], []])
})

test('a nested row that is deleted leaves the list in the middle of a walk', async () => {
  const list = useList<Row, object>({ filter: {}, load: async () => [{ ID: 9, Title: '', children: stored }], remove })
  await list.load()
  list.tick(stored.slice(0, 2))
  messages.askAbout.mockResolvedValueOnce('yes').mockImplementationOnce(async () => ids(list.pvData[0]!.children!).join())
  await list.handleMulDelete()
  expect(await messages.askAbout.mock.results[1]!.value).toBe('2,3,4,5')
})

test('an edit walk left half-way shows what was saved', async () => {
  const decisions = ['yes', 'closed'] as const
  const edit = vi.fn(async (row: (typeof stored)[0]) => {
    stored = stored.map((old) => (old.ID === row.ID ? { ...old, Title: '新' } : old))
    return decisions[row.ID - 1]!
  })
  const list = useList({ filter: {}, load: async () => stored, edit })
  await list.load()
  list.tick(stored.slice(0, 3))
  await list.handleMulEdit()
  expect([list.pvData[0], ids(list.ticked)]).toEqual([{ ID: 1, Title: '新' }, [2, 3]])
})

test('of overlapping loads only the latest counts', async () => {
  const replies: ((rows: { ID: number }[]) => void)[] = []
  const list = useList({ filter: {}, load: () => new Promise<{ ID: number }[]>((reply) => replies.push(reply)) })
  const loads = [list.load(), list.load()]
  replies[1]!([{ ID: 2 }])
  replies[0]!([{ ID: 1 }])
  await Promise.all(loads)
  expect(ids(list.pvData)).toEqual([2])
})

test('the page asked for is kept until the list is there, and never lies beyond it', async () => {
  const list = useList({ filter: {}, load: async () => stored, currentPage: 3, pagesize: 2 })
  expect(list.currentPage).toBe(1)
  await list.load()
  expect(ids(list.rows)).toEqual([5])
  stored = stored.slice(0, 4)
  await list.load()
  expect([list.currentPage, ids(list.rows)]).toEqual([2, [3, 4]])

  // Sorting moves no row to another page.
  list.order = { field: 'Title', descending: false }
  expect(ids(list.rows)).toEqual([4, 3])
})

test('a server turns the pages by what was asked last, and ticked rows of other pages are kept', async () => {
  const load = vi.fn(async ({ Title }: { Title: string }, seq: 0 | 1, { page, size }: PageQuery) => {
    const found = (seq ? stored.toReversed() : stored).filter((row) => row.Title.includes(Title))
    return { total: found.length, rows: found.slice(size * (page - 1), size * page) }
  })
  const list = useList({ filter: { Title: '' }, load, currentPage: 2, pagesize: 2 })
  await list.loadReversed()
  expect([list.total, list.currentPage, ids(list.rows)]).toEqual([5, 2, [3, 2]])
  list.tick(list.rows)
  list.filter.Title = '没有'
  list.currentPage = 3
  expect(ids(list.rows)).toEqual([3, 2])
  await vi.waitFor(() => expect(ids(list.rows)).toEqual([1]))
  expect(ids(list.ticked)).toEqual([3, 2])
  expect(load).toHaveBeenCalledTimes(2)

  load.mockRejectedValueOnce(new Refused())
  list.currentPage = 1
  await vi.waitFor(() => expect([list.state, list.rows]).toEqual(['failed', []]))
  list.filter.Title = ''
  await list.load()
  expect(ids(list.rows)).toEqual([1, 2])
})
