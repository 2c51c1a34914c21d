import { createServer, request } from 'node:http'
import type { AddressInfo } from 'node:net'
import { choose, click } from './actions'
import { createLesson, lessonPage } from './reader/lessons'
import { expect, test as base } from './start'

/** What the network does to a request: its reply is lost or cut, it isn't passed on, or never answered, or gets a foreign page. */
type Fault = 'lost' | 'cut' | 'dropped' | 'silent' | 'foreign'
/** The first requests for each write fail in these ways. */
const faults: Fault[] = ['lost', 'lost', 'foreign', 'dropped']
/** The first request for each script and style fails in the next of these ways. */
const fileFaults: Fault[] = ['cut', 'foreign', 'dropped', 'cut', 'foreign', 'dropped', 'cut', 'silent']

/** A school's network between the browser and the server. A window that sends the header `line: dead` gets no more scripts and styles. */
const test = base.extend<{ network: { address: string; writes: Map<string, number> } }>({
  network: async ({ server }, use) => {
    const writes = new Map<string, number>()
    const files = new Set<string>()
    const faultOf = (url: string, key: string): Fault | undefined => {
      if (key) {
        const tries = writes.get(key) ?? 0
        writes.set(key, tries + 1)
        return faults[tries]
      }
      if (!/\.(js|css)$/.test(url) || files.has(url)) return undefined
      files.add(url)
      return fileFaults[files.size % fileFaults.length]
    }
    const proxy = createServer((asked, reply) => {
      const { method, url = '', headers } = asked
      if (headers.line === 'dead' && /\.(js|css)$/.test(url)) return asked.socket.destroy()
      const fault = faultOf(url, String(headers.writekey ?? ''))
      if (fault === 'silent') return
      if (fault === 'dropped') return asked.socket.destroy()
      if (fault === 'foreign') {
        asked.resume()
        return reply.writeHead(200, { 'Content-Type': 'text/html' }).end('<h1>Wi-Fi</h1>')
      }
      const passed = request(new URL(url, server), { method, headers }, (answer) => {
        if (fault === 'lost') return answer.resume().on('end', () => asked.socket.destroy())
        reply.writeHead(answer.statusCode!, answer.headers)
        if (fault === 'cut') return answer.once('data', (part) => reply.write(part.subarray(1), () => asked.socket.destroy()))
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

test('over a network that lies, two photos become two pages, and their teacher hears of no error', async ({
  page,
  signIn,
  post,
  network,
}) => {
  const lid = await createLesson(post, { Title: '春天', itemvs: [lessonPage({ Title: '一' })] })
  await signIn('author', `/#/itemdesign?lid=${lid}&from=userlesson`)
  await click(page, '插入')
  await click(page, '每张图一页')
  await choose(page, '选择文件', ['server/seed/drawings/bird.svg', 'server/seed/drawings/fish.svg'])
  await click(page, '上传')
  await expect(page.getByRole('listitem', { name: '第 2 页' })).toHaveClass(/is-active/)
  const { itemvs } = await post('author', 'lesson/getlesson', { body: { id: lid } })
  expect(itemvs.map(({ Title }: { Title: string }) => Title)).toEqual(['一', 'bird', 'fish'])
  expect(Math.max(...network.writes.values())).toBeGreaterThan(faults.length)
  await expect(page.getByRole('alert').filter({ hasText: '错误' })).toHaveCount(0)
})

test('a window whose line is dead opens a screen that another has opened', async ({ page, signIn, context }) => {
  const second = await context.newPage()
  await signIn('author', '/#/homeuser')
  await page.getByText('点“新建”，做第一课吧！').waitFor()
  await second.goto('/#/homeuser')
  await second.getByText('点“新建”，做第一课吧！').waitFor()
  await second.setExtraHTTPHeaders({ line: 'dead' })
  for (const each of [second, page]) await each.getByRole('link', { name: '课程管理' }).click()
  for (const each of [page, second]) await expect(each.getByRole('button', { name: '批量删除' })).toBeVisible()
})
