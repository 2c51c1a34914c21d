import type { ServerResponse } from 'node:http'
import { setImmediate } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { senderOf, workFor } from '../http/turns'
import { limitConcurrency } from './limitConcurrency'

/** Returns a queue whose tasks, named after their senders, log their start and end when they are told to. */
function namedQueue(maxRunning: number, maxPerPerson?: number) {
  const queue = limitConcurrency(maxRunning, maxPerPerson)
  const started: number[] = []
  const ends: (() => void)[] = []
  const add = (ID: number, { hasLeft = false } = {}) =>
    workFor(senderOf(ID, { destroyed: hasLeft, writableFinished: false } as ServerResponse), () =>
      queue(() => (started.push(ID), new Promise<void>((end) => ends.push(end)))),
    )
  async function endAll() {
    while (ends.length) {
      ends.shift()!()
      await setImmediate()
    }
    return started
  }
  return { add, started, endAll }
}

test('people take turns, whoever was first with however many tasks, and each has his urgent ones done first', async () => {
  const { add, endAll } = namedQueue(1)
  for (const ID of [1, 1, 1, 1, 2, 2, 3]) void add(ID)
  expect(await endAll()).toEqual([1, 2, 3, 1, 2, 1, 1])

  const queue = limitConcurrency(1)
  const order: string[] = []
  const task = (name: string, isUrgent = false) => queue(async () => void order.push(name), 'school', isUrgent)
  await Promise.all([task('first'), task('second'), task('again', true)])
  expect(order).toEqual(['first', 'again', 'second'])
})

test('an account that comes again and again, always urgently, keeps nobody else of its school waiting', async () => {
  const queue = limitConcurrency(1)
  const order: string[] = []
  const task = (account: string, isUrgent = false) => queue(async () => void order.push(account), 'school', isUrgent, account)
  const again = async () => {
    for (let i = 0; i < 5; i++) await task('greedy', true)
  }
  await Promise.all([again(), again(), again(), task('new'), task('known', true)])
  expect(order.slice(0, 4).toSorted()).toEqual(['greedy', 'greedy', 'known', 'new'])
})

test('one place stays free of whoever has the others, but not of guests', async () => {
  const { add, started } = namedQueue(3, 2)
  for (const ID of [1, 1, 1, 2]) void add(ID)
  expect(started).toEqual([1, 1, 2])
  const guests = namedQueue(3, 2)
  for (let i = 0; i < 3; i++) void guests.add(0)
  expect(guests.started).toEqual([0, 0, 0])
})

test('a task whose sender has left is dropped', async () => {
  const { add, endAll } = namedQueue(1)
  void add(1)
  const dropped = expect(add(2, { hasLeft: true })).rejects.toThrow('取消')
  void add(3)
  expect(await endAll()).toEqual([1, 3])
  await dropped
})
