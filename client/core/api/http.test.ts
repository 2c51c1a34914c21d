/*
 * Tests how requests are sent, retried, reported and given up, by replacing the axios adapter so
 * that each test scripts the replies and inspects what was sent. `answer` installs the replies and
 * returns the growing list of request configs, `sent` reduces these to write key, question or not,
 * and token, and `told` collects the messages for the user. The tests share `common`, `told` and
 * the module state behind `./send`, so `beforeEach` starts each one with an answered read and an
 * empty `told`. Fake timers let waits of many seconds pass at once.
 */
import { AxiosError, CanceledError, type InternalAxiosRequestConfig } from 'axios'
import { beforeEach, expect, test, vi } from 'vitest'
import { unknownWrite } from '../../../records/record'
import { signInExpired } from '../../../records/user'
import { report } from '../report'

/**
 * The hoisted mock reads this object when a module first imports `../common`, so the modules that
 * need it are imported below with `await`; a static import would run before the constant has its
 * value.
 */
const common = { serverPath: '/', token: 'secret', userID: 7 }
vi.mock('../common', () => ({ common }))
const { download, form, inOneStep, list, read, Refused, write } = await import('./http')
const { assumeUnreachable, expiry, http, pending, stopWaiting } = await import('./send')
const { uploadItemPictures } = await import('./item')
const { getPublickey } = await import('./sys')

const told: string[] = []
report.error = (message) => told.push(message)

const lost = new AxiosError('Network Error')
const foreign = Symbol('the sign-in page of a network')

/** Stands in for the network: answers what is given, one after another, or throws it. The last answer repeats. */
function answer(...replies: unknown[]) {
  const requests: InternalAxiosRequestConfig[] = []
  http.defaults.adapter = async (config) => {
    // `push` returns the new length, which picks the reply: with two replies the third request
    // takes number min(3, 2) - 1 = 1, the last one again.
    const data = replies[Math.min(requests.push(config), replies.length) - 1]
    if (data instanceof Error) throw data
    const headers = { 'content-type': data === foreign ? 'text/html' : 'application/json' }
    return { data, status: 200, statusText: '', headers, config }
  }
  return requests
}
const sent = (requests: InternalAxiosRequestConfig[]) =>
  requests.map(({ headers, params }) => ({ key: headers.get('WriteKey'), ask: !!params?.ask, token: headers.get('Token') }))

beforeEach(async () => {
  vi.useFakeTimers().setTimerTickMode('nextTimerAsync')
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
/**
 * A download gets even a refusal as a Blob, whose text must be parsed before its `msg` can be
 * shown.
 */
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

const sendThree = () => Promise.allSettled([read('testtoken'), read('sys/getpublickey'), list('user/getusers')])
test('requests that fail together are reported once, and again when somebody tries again', async () => {
  answer(lost)
  await sendThree()
  expect(told).toHaveLength(1)
  await sendThree()
  expect(told).toHaveLength(2)
  expect(pending.requests).toBe(0)
})

test('each failure in the background is reported, and nobody waits for it', async () => {
  answer(lost)
  const saves = [1, 2, 3].map((id) => write('film/updatefilm', { id }, undefined, { background: true }))
  // Checked before anything is awaited: background writes aren't counted even while they run. The
  // network stays lost, so the wait below ends only because they give up by themselves.
  expect(pending.requests).toBe(0)
  await Promise.allSettled(saves)
  expect(told).toHaveLength(3)
})

test('a long transfer that somebody waits for shows how far it is', async () => {
  const shown: string[] = []
  http.defaults.adapter = async (config) => {
    const { onUploadProgress, onDownloadProgress } = config as {
      [Key in 'onUploadProgress' | 'onDownloadProgress']: (event: object) => void
    }
    // Sizes are in units of 2 ** 20 bytes, rounded down: 12.5e6 gives 11.9 and so 11, 105e6 gives
    // 100.1 and so 100. Without a total, as in the next event, only the loaded part is shown:
    // 3.5e6 gives 3.
    onUploadProgress({ loaded: 12.5e6, total: 105e6 })
    shown.push(pending.progress)
    onDownloadProgress({ loaded: 3.5e6 })
    shown.push(pending.progress)
    return { data: done, status: 200, statusText: '', headers: {}, config }
  }
  await write('lesson/uploadlesson')
  expect([...shown, pending.progress]).toEqual(['11 / 100 M', '3 M', ''])
})

test('the page of a foreign network is no answer', async () => {
  answer(foreign, foreign, [])
  expect(await list('lesson/getlessons')).toEqual([])
  expect(told).toEqual([])
})

const done = { code: 0, msg: '' }
const unknown = { code: 1, msg: unknownWrite }
test('a write is sent until it is answered, with one key, and whole only when the server does not know it', async () => {
  // The first request carries the write and is lost, so the server may have carried it out.
  // Requests two to six therefore only ask, and the sixth learns that the write is unknown, so the
  // seventh sends it whole again.
  const requests = answer(lost, foreign, lost, lost, lost, unknown, done)
  expect(await write('lesson/insertlesson', { title: '春' })).toEqual(done)
  const key = String(sent(requests)[0]!.key)
  expect(key).toMatch(/.{20}/)
  expect(sent(requests).every((request) => request.key === key)).toBe(true)
  expect(sent(requests).map(({ ask }) => ask)).toEqual([false, true, true, true, true, true, false])
})

test('a photo that was deleted after it was picked is named, and not sent without end', async () => {
  const requests = answer(lost)
  const photo = new File(['山'], '山.png')
  // Reading a part of the file fails as it does when the file is gone. This comes before the first
  // request, and ends as a reply that names the file.
  photo.slice = () => Object.assign(new Blob(), { arrayBuffer: () => Promise.reject(new DOMException('', 'NotFoundError')) })
  expect((await write('pic/uploadpictures', form({ tid: 1, file: photo }))).msg).toContain('山.png')
  expect(requests).toEqual([])
})

test('whoever stops waiting and presses again repeats the write, and a changed form is another one', async () => {
  const photo = (content: string) => {
    const data = new FormData()
    data.append('file', new File([content], `${Math.random()}.png`))
    return data
  }
  const keyOf = async (body: unknown, reply: unknown) => {
    const requests = answer(reply)
    const reading = write('pic/uploadpictures', body)
    setTimeout(stopWaiting, 5000)
    await reading.catch(() => undefined)
    return sent(requests)[0]!.key
  }
  // '春' is left unanswered, so its key is kept; '夏' gets another. The next '春' takes up the kept
  // key and is answered, which ends its use: the last one is a new write although its content is
  // equal.
  const first = await keyOf(photo('春'), lost)
  expect(told).toEqual([expect.stringContaining('不会重复保存')])
  expect(await keyOf(photo('夏'), lost)).not.toBe(first)
  expect(await keyOf(photo('春'), done)).toBe(first)
  expect(await keyOf(photo('春'), done)).not.toBe(first)
})

test('who stops waiting is told at once, and waits only for what he does next', async () => {
  answer(lost)
  const left = write('lesson/insertitem', {}).catch(() => undefined)
  await vi.advanceTimersByTimeAsync(10_000)
  stopWaiting()
  const next = write('lesson/updateitem', {}).catch(() => undefined)
  // The abandoned write is counted out within `stopWaiting`. It must not be counted out again when
  // its promise settles, or the check after `await left` would find 0.
  expect(pending.requests).toBe(1)
  await left
  expect(told).toEqual([expect.stringContaining('不会重复保存')])
  expect(pending.requests).toBe(1)
  answer(done)
  await next
  expect(pending.requests).toBe(0)
})

test('a step that was left half done is repeated with its keys, though its writes differ by then', async () => {
  const insert = async (photo: string, top: number, ...replies: unknown[]) => {
    const requests = answer(...replies)
    // The endpoint, `pid` and photo identify the step, not what its writes contain: `top` goes
    // from 10 to 20 and the keys stay.
    const inserting = inOneStep('lesson/insertitem', { pid: 1, file: new File([photo], '山.png') }, async () => {
      const { id } = await write('lesson/insertitem', { top })
      await list('lesson/getitems')
      return write('pic/uploadpicture', { id })
    })
    setTimeout(stopWaiting, 1000)
    await inserting.catch(() => undefined)
    return new Set(requests.flatMap(({ url, headers }) => (headers.has('WriteKey') ? `${url} ${headers.get('WriteKey')}` : [])))
  }
  const left = await insert('山', 10, done, [], lost)
  expect(left.size).toBe(2)
  expect(await insert('山', 20, done, [], unknown, done)).toEqual(left)
  expect([...(await insert('山', 30, done, [], done))].some((key) => left.has(key))).toBe(false)
})

test('a step that is left between two requests ends there, and is repeated with its keys, however soon', async () => {
  const requests = answer(done)
  const insert = (pause?: () => void) =>
    inOneStep('lesson/insertitem', { pid: 2 }, async () => {
      await write('lesson/insertitem', {})
      pause?.()
      return write('pic/uploadpicture', {})
    })
  let repeated: Promise<unknown> | undefined
  // The repetition starts while the first run is still inside its callback. That run must fail at
  // its upload, before sending it, or the list of requests would hold two uploads.
  const left = insert(() => {
    stopWaiting()
    repeated = insert()
  })
  await expect(left).rejects.toThrow()
  await repeated
  expect(told).toEqual([expect.stringContaining('不会重复保存')])
  expect(requests.map(({ url }) => url)).toEqual(['lesson/insertitem', 'lesson/insertitem', 'pic/uploadpicture'])
  expect(sent(requests)[1]!.key).toBe(sent(requests)[0]!.key)
})

test('pages that were not waited for are the same ones, though their author has gone on to another page', async () => {
  const upload = async (seq: number, reply: unknown) => {
    const requests = answer(reply)
    const uploading = uploadItemPictures({ lid: 1, pid: 0, seq, bgheight: 141, forwhat: 0, file: [new File(['山'], '山.png')] })
    setTimeout(stopWaiting, 1000)
    await uploading.catch(() => undefined)
    return sent(requests)[0]!.key
  }
  const key = await upload(10, lost)
  // The position `seq` has moved from 10 to 20 but must not count as a change: with a new key the
  // server could not recognise the pages as the same upload.
  expect(await upload(20, done)).toBe(key)
})

test('a large upload lasts as long as the server receives more of it, and is sent again when that stops', async () => {
  // 131072 bytes, above the 65536 beyond which the server is asked about a silent upload before it
  // is ended.
  const record = 'x'.repeat(2 ** 17)
  // The first try breaks off after three parts. Of the second one nothing arrives.
  const received = [1, 2, 3, 3, 3, 3, 3, 3]
  const requests: InternalAxiosRequestConfig[] = []
  http.defaults.adapter = (config) =>
    new Promise((resolve, reject) => {
      requests.push(config)
      const isThird = requests.filter(({ data }) => data).length === 3
      const reply = config.params?.ask ? { ...unknown, received: received.shift() } : isThird && done
      if (reply) resolve({ data: reply, status: 200, statusText: '', headers: {}, config })
      // The whole body lies in the device's buffers.
      else (config.onUploadProgress as (event: object) => void)({ loaded: record.length, total: record.length })
      config.signal!.addEventListener!('abort', () => reject(new CanceledError()))
    })
  expect(await write('lesson/insertresult', { record })).toEqual(done)
  expect(received).toEqual([])
  // The first try is asked about five times: 1, 2, 3, then 3 twice more, which ends it. A sixth
  // question precedes the second try, which ends at its first question because the count is still
  // 3. One more question precedes the third try, which is answered, so all eight counts are used.
  expect(sent(requests).map(({ ask }) => ask)).toEqual([false, ...Array(6).fill(true), false, true, true, false])
})

test('a write whose session has ended goes on when the same person has signed in again', async () => {
  const requests = answer({ code: 1, msg: signInExpired }, done)
  // The write isn't counted as pending while the sign-in is open. Answering true sends it again,
  // with the token read anew from `common`.
  expiry.signInAgain = async () => {
    expect(pending.requests).toBe(0)
    common.token = 'new'
    return true
  }
  expect(await write('lesson/insertresult', { title: '春' })).toEqual(done)
  expect(sent(requests).map(({ token }) => token)).toEqual(['secret', 'new'])
})

test('after a start that found no server a read has one try, and the key for signing in has more', async () => {
  assumeUnreachable()
  // One sequence serves both calls: the list takes the first loss and gives up, then the key
  // request goes through a loss and a foreign page to its third try.
  const requests = answer(lost, lost, foreign, 'key')
  await expect(list('lesson/getlessons')).rejects.toThrow()
  expect(requests).toHaveLength(1)
  expect(await getPublickey()).toBe('key')
})
