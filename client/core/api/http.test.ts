import { AxiosError, type InternalAxiosRequestConfig } from 'axios'
import { beforeEach, expect, test, vi } from 'vitest'
import { report } from '../report'

vi.mock('../common', () => ({ common: { serverPath: '/', token: 'secret', userID: 7 } }))
const { download, http, list, read, Refused, pending, write } = await import('./http')

const told: string[] = []
report.error = (message) => told.push(message)

/** Stands in for the network: answers what is given, or throws it. */
function answer(data: unknown) {
  const requests: InternalAxiosRequestConfig[] = []
  http.defaults.adapter = async (config) => {
    requests.push(config)
    if (data instanceof Error) throw data
    return { data, status: 200, statusText: '', headers: {}, config }
  }
  return requests
}

beforeEach(async () => {
  vi.stubGlobal('navigator', { userAgent: 'Chrome' })
  answer('OK')
  await read('testnet')
  told.length = 0
})

test('credentials travel as headers, in an Android web view in the address', async () => {
  const requests = answer([])
  await list('lesson/getlessons', {}, { seq: 1 })
  vi.stubGlobal('navigator', { userAgent: 'Android 14; WebView' })
  await list('lesson/getlessons', {}, { seq: 1 })
  const sent = requests.map(({ headers, params }) => [headers.get('Token'), headers.get('ID'), params])
  expect(sent).toEqual([
    ['secret', '7', { seq: 1 }],
    [undefined, undefined, { seq: 1, token: 'secret', id: 7 }],
  ])
})

const refusal = { code: 1, msg: '没有权限！' }
const fault = { code: '50000', msg: '服务器发生错误！' }
const file = (reply: object) => new Blob([JSON.stringify(reply)])
test.each([
  ['a list', list, refusal],
  ['a record', read, refusal],
  ['a file', download, file(refusal)],
  ['a list', list, fault],
  ['a file', download, file(fault)],
])('a refusal in place of %s is shown once and thrown', async (_, ask, reply) => {
  answer(reply)
  const { msg } = reply instanceof Blob ? JSON.parse(await reply.text()) : reply
  await expect(ask('lesson/getlesson')).rejects.toThrow(new Refused(msg))
  expect(told).toEqual([msg])
})

test.each([list, read])('the refusal of a silent read is only thrown', async (ask) => {
  answer(refusal)
  await expect(ask('lesson/getlesson', {}, {}, { silent: true })).rejects.toThrow(Refused)
  expect(told).toEqual([])
})

test('a refused write is left to its caller to report, a server error is reported here', async () => {
  answer(refusal)
  expect(await write('lesson/insertlesson')).toEqual(refusal)
  expect(told).toEqual([])
  answer(fault)
  expect(await write('lesson/insertlesson')).toEqual(fault)
  expect(told).toEqual([fault.msg])
})

const sendThree = () => Promise.allSettled([write('testtoken'), write('user/logout'), list('user/getusers')])
test('requests that fail together are reported once, and again when somebody tries again', async () => {
  answer(new AxiosError('Network Error'))
  await sendThree()
  expect(told).toHaveLength(1)
  await sendThree()
  expect(told).toHaveLength(2)
  expect(pending.requests).toBe(0)
})

test('a request that its caller cancels is no failure', async () => {
  await expect(http.post('lesson/getlessons', {}, { signal: AbortSignal.abort() })).rejects.toThrow()
  expect(told).toEqual([])
  expect(pending.requests).toBe(0)
})
