import { setTimeout } from 'node:timers/promises'
import { pageTypes } from '../../records/item'
import { uses } from '../../records/item0'
import { feeKinds, lessonTypes } from '../../records/lesson'
import { callApi, type ApiRequest } from '../../server/testing/callApi'
import { accountHelpers } from '../../server/testing/testServer'
import type { Figure, Fixture } from '../main'

const pupils = 50
const rounds = 5
/** Seconds within which all of them open the lesson. */
const spread = 2

/** A whole class opens the same lesson, each pupil at a moment of his own, and hands in its results; several times. */
export default async function classroom({ address, administrator }: Fixture): Promise<Figure[]> {
  const { account } = await accountHelpers(address)
  const lesson = await callApi(address, administrator, 'lesson/insertlesson', {
    body: { title: '春天', type: lessonTypes.pages, feeid: feeKinds.public },
  })
  for (let page = 1; page <= 10; page++) {
    const { id } = await callApi(address, administrator, 'lesson/insertitem', {
      body: { lid: lesson.id, title: `${page}`, type: pageTypes.reading },
    })
    for (let element = 0; element < 20; element++)
      await callApi(address, administrator, 'lesson/insertitem', {
        body: { lid: lesson.id, pid: id, title: '春天来了', static: uses.dynamic },
      })
  }
  const names = Array.from({ length: pupils }, (_, i) => `pupil${i}`)
  const people = await Promise.all(names.map((name) => account(administrator, name, name)))

  const times: number[] = []
  let failures = 0
  async function timed(pupil: (typeof people)[number], endpoint: string, request: ApiRequest) {
    const start = performance.now()
    const reply = await callApi(address, pupil, endpoint, request).catch(() => ({ code: 'no answer' }))
    times.push(performance.now() - start)
    if (reply.code) failures++
  }
  for (let round = 0; round < rounds; round++) {
    const result = JSON.stringify([{ pic: 'x'.repeat(100_000) }])
    await Promise.all(
      people.map(async (pupil) => {
        await setTimeout(Math.random() * spread * 1000)
        await timed(pupil, 'log/insertlessonlog', { query: { lid: lesson.id, offline: 0 } })
        await timed(pupil, 'lesson/getlesson', { body: { id: lesson.id }, query: { fromwhat: 1 } })
        await timed(pupil, 'lesson/insertresult', { body: { lessonid: lesson.id, title: `${round}`, result } })
      }),
    )
  }
  times.sort((a, b) => a - b)
  return [
    {
      label: `${pupils} pupils at once, 95 of 100 requests answered`,
      value: times[Math.floor(times.length * 0.95)]!,
      unit: 'ms',
      max: 250,
    },
    { label: `of ${times.length} requests failed`, value: failures, unit: 'requests', max: 0 },
  ]
}
