import { expect, test, vi } from 'vitest'
import { roles } from '../../records/user'
import { type Guess, Guesses, networkOf } from './guesses'

const minute = 60_000
const address = '202.96.1.1'
vi.spyOn(console, 'log').mockReturnValue()

function start(max?: number) {
  const clock = { now: 0 }
  const guesses = new Guesses(max, () => clock.now)
  function attempt(guess: Guess, isRight = false) {
    if (guesses.wait(guess)) return 'wait'
    guesses.count(guess)
    if (!isRight) return 'wrong'
    guesses.succeed(guess)
    return 'in'
  }
  /** Tries as somebody who is signed in. */
  function find(ID: number, isRight: boolean) {
    try {
      return guesses.find({ user: { ID, Role: roles.author, device: 0 }, ip: address }, () => isRight) ? 'found' : 'missed'
    } catch {
      return 'refused'
    }
  }
  return { clock, attempt, find }
}
const account = (ID: number): Guess => ({ counted: `pupil${ID}`, address, account: ID })
const mistypedName = (n: number): Guess => ({ counted: `typo${n}`, address })
const teacher = account(5000)

test('an account that is guessed at closes for some minutes, and never for a browser that it knows', () => {
  const { clock, attempt } = start()
  const results = Array.from({ length: 12 }, (_, i) => attempt({ ...teacher, address: `10.0.0.${i}` }))
  expect(results.filter((result) => result === 'wrong')).toHaveLength(10)
  expect(attempt(teacher, true)).toBe('wait')
  expect(attempt({ counted: 'token' }, true)).toBe('in')
  expect(attempt(account(1), true)).toBe('in')
  clock.now += 15 * minute
  expect(attempt(teacher, true)).toBe('in')
})

test('1200 pupils sign in for the first time behind one address, every third after a mistype, and a guesser gets nowhere', () => {
  const { clock, attempt } = start()
  const results = new Set<string>()
  let guessed = 0
  for (let n = 0; n < 1200; n++) {
    clock.now += (10 * minute) / 1200
    for (let i = 0; i < 5; i++) if (attempt(teacher) === 'wrong') guessed++
    if (n % 3 === 0) attempt(n % 2 ? mistypedName(n) : account(n + 1))
    results.add(attempt(account(n + 1), true))
  }
  expect(results).toEqual(new Set(['in']))
  expect(guessed).toBe(10)
})

test('one address tries a password at a hundred accounts, and then no more', () => {
  const { attempt } = start()
  const wrong = Array.from({ length: 400 }, (_, n) => attempt(account(n + 1))).filter((result) => result === 'wrong')
  expect(wrong).toHaveLength(100)
  expect(attempt({ ...account(400), address: '10.0.0.1' }, true)).toBe('in')
})

test('30 teachers look up 40 pupils each and 1200 pupils type their class codes, while guessers there get nowhere', () => {
  const names = start(100)
  const codes = start()
  const results = new Set<string>()
  let [collected, guessed] = [0, 0]
  for (let n = 0; n < 1200; n++) {
    names.clock.now = codes.clock.now += (30 * minute) / 1200
    if (names.find(5000, false) === 'missed') collected++
    if (codes.find(5000, false) === 'missed') guessed++
    if (n % 3 === 0) names.find(n % 30, false)
    if (n % 3 === 0) codes.find(n, false)
    results.add(names.find(n % 30, true)).add(codes.find(n, true))
  }
  expect(results).toEqual(new Set(['found']))
  expect([collected, guessed]).toEqual([200, 20])
})

test.each([
  ['192.168.1.7', '192.168.1.7'],
  ['::ffff:10.0.0.1', '10.0.0.1'],
  ['2001:db8:0:1:aaaa:bbbb:cccc:dddd', '2001:db8:0:1'],
  ['2001:db8:0:1::9', '2001:db8:0:1'],
  ['2001:db8::9', '2001:db8:0:0'],
  ['::1', '0:0:0:0'],
])('%s counts as %s', (ip, network) => expect(networkOf(ip)).toBe(network))
