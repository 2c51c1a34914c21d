import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'
import { voiceSamples } from '../../records/folders'
import { timbreStates } from '../../records/speech'
import { Refusal } from '../http/endpoint'
import { generatedMedia } from '../seed/media'
import { voiceCloning } from '../services/voiceCloning'
import { startTestServer } from '../testing/testServer'

const { context, people, call, close } = await startTestServer()
afterAll(close)
const { timbres, audios } = context.tables
const { author, stranger, administrator } = people
const file = new Blob([readFileSync(join(generatedMedia, 'right.mp3'))])

async function voiceWithSample() {
  const body = { title: '我', speakerid: 'free', traintimes: 99, userid: stranger.ID }
  const { id: timbreid } = await call(author, 'timbre/inserttimbre', { body })
  await call(author, 'au/uploadaudio', { form: { id: 0, timbreid, tid: voiceSamples, file } })
  const [sample] = await call(author, 'au/getaudios', { body: { timbreid } })
  return { timbreid, sample }
}

test('an author pays for nothing by asking, and her samples stay with her voice', async () => {
  const { timbreid, sample } = await voiceWithSample()
  expect(timbres.get(timbreid)).toMatchObject({ Speakerid: '', Traintimes: 10, Userid: author.ID })
  expect(await call(author, 'pic/getaudios')).toEqual([])
  expect(await call(stranger, 'au/getaudios', { body: { timbreid } })).toMatchObject({ code: 1 })
  expect(await call(stranger, 'au/uploadaudio', { form: { timbreid, file } })).toMatchObject({ code: 1 })

  await call(administrator, 'timbre/updatetimbre', { query: { id0: timbreid }, body: { id: 77 } })
  expect(audios.get(sample.ID)).toMatchObject({ Tid: voiceSamples, Timbreid: 77 })
  await call(author, 'timbre/deletetimbre', { body: { id: 77 } })
  expect(audios.get(sample.ID)).toBeUndefined()
})

test('only a training that succeeds is counted', async () => {
  const { timbreid, sample } = await voiceWithSample()
  const train = async () => (await call(author, 'timbre/traintimbre', { query: { timbreid }, body: { id: sample.ID } })).msg
  expect(await train()).toBe('没有设置声音复刻服务，请联系管理员！')
  const service = (voiceCloning.service = { train: vi.fn().mockRejectedValueOnce(new Refusal('噪音太大！')) })
  expect(await train()).toBe('请先付费！')
  timbres.update(timbreid, { Speakerid: 'S1', Traintimes: 1, Payto: '2020-01-01T00:00:00.000Z' })
  expect(await train()).toBe('这个音色已过期！')
  timbres.update(timbreid, { Payto: '2999-01-01T00:00:00.000Z' })
  expect(await train()).toBe('请先编辑这段音频，填写语音内容！')
  audios.update(sample.ID, { Txt: '你好' })
  expect(await train()).toBe('噪音太大！')

  expect((await Promise.all([train(), train()])).toSorted()).toEqual(['', '训练次数已用完！'])
  expect(service.train).toHaveBeenLastCalledWith('S1', expect.any(Buffer), '你好')
  expect(await call(author, 'timbre/gettimbres', { body: { status: timbreStates.trained } })).toMatchObject([
    { ID: timbreid, Audioid: sample.ID, Traintimes: 0, Expire: 0 },
  ])
})
