import { setTimeout } from 'node:timers/promises'
import { callApi, type ApiRequest } from '../../server/testing/callApi'
import { accountHelpers } from '../../server/testing/testServer'
import type { Figure, Scene } from '../main'

const pupils = 50
const rounds = 5
/** Seconds within which all of them open the lesson. */
const spread = 2

/** A whole class opens the same lesson, each pupil at a moment of his own, and hands in its results; several times. */
export default async function classroom({ address, administrator }: Scene): Promise<Figure[]> {
  const { account } = await accountHelpers(address)
  const made = await callApi(address, administrator, 'lesson/insertlesson', { body: { title: '春天', type: 7, feeid: 1 } })
  for (let page = 1; page <= 10; page++) {
    const { id } = await callApi(address, administrator, 'lesson/insertitem', {
      body: { lid: made.id, title: `${page}`, type: 2 },
    })
    for (let element = 0; element < 20; element++)
      await callApi(address, administrator, 'lesson/insertitem', {
        body: { lid: made.id, pid: id, title: '春天来了', static: 0 },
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
        await timed(pupil, 'log/insertlessonlog', { query: { lid: made.id, offline: 0 } })
        await timed(pupil, 'lesson/getlesson', { body: { id: made.id }, query: { fromwhat: 1 } })
        await timed(pupil, 'lesson/insertresult', { body: { lessonid: made.id, title: `${round}`, result } })
      }),
    )
  }
  times.sort((a, b) => a - b)
  return [
    {
      what: `${pupils} pupils at once, 95 of 100 requests answered`,
      value: times[Math.floor(times.length * 0.95)]!,
      unit: 'ms',
      most: 250,
    },
    { what: `of ${times.length} requests failed`, value: failures, unit: 'requests', most: 0 },
  ]
}
