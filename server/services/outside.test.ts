import sharp from 'sharp'
import { afterAll, beforeEach, expect, test } from 'vitest'
import { voiceFamilies } from '../../records/speech'
import { sysNodes } from '../../records/sys'
import { startOutsideService } from '../testing/outsideService'
import { startTestServer } from '../testing/testServer'
import { editImage, generateImages, limits, transcribe } from './outside'
import { spendQuota } from './spendQuota'

const [{ context, people, call, close }, service] = await Promise.all([startTestServer(), startOutsideService()])
afterAll(() => Promise.all([close(), service.close()]))
const { author, administrator } = people
const { users, syss } = context.tables
const defaultLimits = { ...limits }

beforeEach(async () => {
  Object.assign(limits, defaultLimits)
  service.setUp(context)
  users.update(author.ID, { Yyhc: 2, Aipic: 5 })
  await call(author, 'au/updateaudioset', { body: { who: voiceFamilies.basic, per: 'lily', spd: 10 } })
})
const speak = () => call(author, 'au/testaudio', { body: { txt: '春天' } })
const synthesesLeft = () => users.get(author.ID)!.Yyhc
const storedToken = () => syss.where({ Pid: sysNodes.speechKeys, Title: 'token' })[0]!.Vstring
const cat = { prompt: '猫', size: '8x4', n: 2 }

test('recordings are transcribed, and pictures drawn with and without a reference', async () => {
  expect(await transcribe(context, Buffer.alloc(44), 'zh')).toBe('你好')
  expect(service.requests[0]!.fields).toMatchObject({ language: 'zh', file: { name: 'speech.wav', size: 44 } })
  const drawn = await generateImages(context, cat)
  const pictures = [...drawn, ...(await editImage(context, drawn[0]!, { ...cat, n: 1 }))]
  expect(await Promise.all(pictures.map(async (picture) => (await sharp(picture).metadata()).width))).toEqual([8, 8, 8])
})

test('concurrent syntheses stop at the quota', async () => {
  const replies = await Promise.all([speak(), speak(), speak(), speak()])
  expect(replies.map(({ msg }) => msg).toSorted()).toEqual(['', '', '语音合成额度不足！', '语音合成额度不足！'])
  const sent = { fields: { input: '春天', voice: 'lily', speed: 1.5 } }
  expect(service.requests).toMatchObject([sent, sent])
  expect(synthesesLeft()).toBe(0)
})

test('only the pictures that arrive are charged', async () => {
  const draw = () => generateImages(context, cat)
  await spendQuota(context, author, 'Aipic', 4, draw, (pictures) => pictures.length)
  expect(users.get(author.ID)!.Aipic).toBe(3)
})

test.for(['unauthorized', 'rubbish', 'empty', 'silence', 'redirect'] as const)('%s is refused and is free', async (fault) => {
  service.fault = fault
  if (fault === 'silence') limits.jobSeconds = 0.05
  expect(await speak()).toEqual({ code: 1, msg: expect.not.stringContaining('key') })
  expect(synthesesLeft()).toBe(2)
  await expect(transcribe(context, Buffer.alloc(44), 'zh')).rejects.toThrow('语音识别服务')
  await expect(generateImages(context, cat)).rejects.toThrow('智能绘画服务')
  expect(service.requests.map(({ path }) => path)).not.toContain('/elsewhere')
})

test('a missing service is named before a missing quota', async () => {
  service.setUp(context, { speechModel: '' })
  users.update(author.ID, { Yyhc: 0 })
  expect((await speak()).msg).toContain('没有设置语音合成服务')
})

test('a rejected token is renewed once, and a refusal never replaces it', async () => {
  service.setUp(context, { tokenurl: service.tokenurl, token: 'stale', secretKey: 'wrong' })
  expect([(await speak()).code, storedToken()]).toEqual([1, 'stale'])
  service.setUp(context, { tokenurl: service.tokenurl, token: 'stale' })
  expect([(await speak()).code, (await speak()).code, storedToken()]).toEqual([0, 0, 'fresh'])
  expect(service.requests.filter(({ path }) => path === '/token')).toHaveLength(1)
})

test('tokens are fetched with the typed credentials, from the stored address only', async () => {
  service.setUp(context, { tokenurl: service.tokenurl })
  const fetchWith = (client_secret: string) =>
    call(administrator, 'sys/getaudiotoken', {
      body: { url: `${service.tokenurl}/other`, grant_type: 'client_credentials', client_id: 'key', client_secret },
    })
  expect(await fetchWith('secret')).toBe('fresh')
  expect(await fetchWith('wrong')).toMatchObject({ code: 1 })
  expect(storedToken()).toBe('')
})
