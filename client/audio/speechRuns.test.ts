import { afterEach, expect, test, vi } from 'vitest'
import type { Item } from '../../records/item'
import { type Item0, item0, item0ReplyFields } from '../../records/item0'
import type { LessonSource } from '../core/lessonSource'

vi.mock('../core/common', () => ({ common: { userID: 1 } }))
vi.mock('../core/api/au', () => ({ getAudioset: async () => undefined }))
vi.mock('../kit/messages', () => ({ notifySuccess: vi.fn() }))
const { report } = await import('../core/report')
const { mayLeave } = await import('../core/unsaved')
const { removeRun, speakTitles, speechRuns } = await import('./speechRuns')
afterEach(() => speechRuns.slice().forEach(removeRun))

type Reply = { code: number; msg: string }

/** Speaks a line of a lesson whose server answers as told. With `isDeleted` the line is deleted meanwhile. */
function speak(lid: number, answer: () => Promise<Reply>, isDeleted = false) {
  let rows = [{ ...item0, ...item0ReplyFields, ID: lid, Lid: lid, Title: '小草' } as Item & Item0]
  const makeAudio = async () => {
    if (isDeleted) rows = []
    return answer()
  }
  const source = { getLessonList: async () => [], getItems: async () => rows, makeAudio } as unknown as LessonSource
  return speakTitles({ source, lid, pid: 0, lessonaudioid: 0, lines: rows })
}

test('a line that was deleted while it was spoken has not failed', async () => {
  const refuse = async () => ({ code: 1, msg: '记录不存在！' })
  await speak(1, refuse, true)
  expect(speechRuns).toHaveLength(0)
  await speak(2, refuse)
  expect(speechRuns).toMatchObject([{ isRunning: false, failures: [{ msg: '合成语音失败！记录不存在！' }] }])
})

test('signing out waits for what is being spoken, and not for what has failed before', async () => {
  await speak(1, async () => ({ code: 1, msg: '一次最多合成2000个字！' }))
  let end!: (reply: Reply) => void
  const running = speak(2, () => new Promise((resolve) => (end = resolve)))
  vi.spyOn(report, 'ask').mockResolvedValue('yes')
  const leaving = mayLeave('session')
  await vi.waitFor(() => expect(report.ask).toHaveBeenCalled())
  end({ code: 0, msg: '' })
  expect(await running).toBe(1)
  expect(await leaving).toBe(true)
})
