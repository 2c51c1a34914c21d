import { createServer, request } from 'node:http'
import type { AddressInfo } from 'node:net'
import { choose, click } from './actions'
import { createLesson, lessonPage } from './reader/lessons'
import { expect, test as base } from './start'

/** What the network does to a write: its reply is lost, it is not passed on, or it gets a foreign page as answer. */
const faults = ['lost', 'lost', 'foreign', 'dropped'] as const

/** A school's network between the browser and the server. It spoils the first requests for each write. */
const test = base.extend<{ network: { address: string; writes: Map<string, number> } }>({
  network: async ({ server }, use) => {
    const writes = new Map<string, number>()
    const proxy = createServer((asked, reply) => {
      const { method, url = '', headers } = asked
      const key = String(headers.writekey ?? '')
      const tries = writes.get(key) ?? 0
      if (key) writes.set(key, tries + 1)
      const fault = key ? faults[tries] : undefined
      if (fault === 'dropped') return asked.socket.destroy()
      if (fault === 'foreign') {
        asked.resume()
        return reply.writeHead(200, { 'Content-Type': 'text/html' }).end('<h1>Wi-Fi</h1>')
      }
      const passed = request(new URL(url, server), { method, headers }, (answer) => {
        if (fault === 'lost') return answer.resume().on('end', () => asked.socket.destroy())
        reply.writeHead(answer.statusCode!, answer.headers)
        answer.pipe(reply)
      })
      passed.on('error', () => asked.socket.destroy())
      asked.pipe(passed)
    })
    await new Promise<void>((resolve) => proxy.listen(0, '127.0.0.1', resolve))
    await use({ address: `http://127.0.0.1:${(proxy.address() as AddressInfo).port}`, writes })
    proxy.closeAllConnections()
    proxy.close()
  },
  baseURL: ({ network }, use) => use(network.address),
})

test('over a network that loses replies, two photos become two pages, and their teacher hears of no error', async ({
  page,
  signIn,
  post,
  network,
}) => {
  const lid = await createLesson(post, { Title: '春天', itemvs: [lessonPage({ Title: '一' })] })
  await signIn('author', `/#/itemdesign?lid=${lid}&from=userlesson`)
  await click(page, '导入')
  await click(page, '图片')
  await choose(page, '选择文件', ['server/seed/drawings/bird.svg', 'server/seed/drawings/fish.svg'])
  await click(page, '上传')
  await expect(page.getByRole('listitem', { name: '第 2 页' })).toHaveClass(/is-active/)
  const { itemvs } = await post('author', 'lesson/getlesson', { body: { id: lid } })
  expect(itemvs.map(({ Title }: { Title: string }) => Title)).toEqual(['一', 'bird', 'fish'])
  expect(Math.max(...network.writes.values())).toBeGreaterThan(faults.length)
  await expect(page.getByRole('alert').filter({ hasText: '错误' })).toHaveCount(0)
})
