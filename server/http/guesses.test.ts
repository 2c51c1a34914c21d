import { expect, test } from 'vitest'
import { roles } from '../../records/user'
import { type Guess, Guesses, Misses } from './guesses'

const minute = 60_000
const network = '202.96.1.1'

/** Lets time run from one try to the next, and returns a function that tries: 'in', 'wrong' or 'wait'. */
function startClock() {
  const clock = { now: 0 }
  const guesses = new Guesses(() => clock.now)
  function attempt(guess: Guess, person?: string, teacher = person) {
    if (guesses.wait(guess)) return 'wait'
    guesses.count(guess)
    if (!person) return 'wrong'
    guesses.succeed(guess, person, teacher)
    return 'in'
  }
  return { clock, attempt }
}

/** How a third of the crowd begins: once or twice a wrong name or a wrong password. */
const mistakesOf = (n: number) => (n % 3 ? [] : n % 2 ? ['name'] : n % 4 ? ['password'] : ['name', 'password'])

test.each(['with its own browser each', 'without cookies'])(
  'on the first school day 1200 pupils get in behind one address, %s, and a guesser there gets nowhere',
  (browsers) => {
    const { clock, attempt } = startClock()
    const haveBrowsers = browsers !== 'without cookies'
    const pupil = (n: number, name = `pupil${n}`): Guess => ({
      own: haveBrowsers ? `browser${n}` : name,
      target: name,
      address: `${network} ${haveBrowsers}`,
    })
    const results: string[] = []
    let guessed = 0
    for (let n = 0; n < 1200; n++) {
      clock.now += (10 * minute) / 1200
      // The guesser tries hundreds of passwords meanwhile, from a script.
      for (let i = 0; i < 5; i++)
        if (attempt({ own: 'teacher', target: 'teacher', address: `${network} false` }) === 'wrong') guessed++
      for (const mistake of mistakesOf(n)) attempt(pupil(n, mistake === 'name' ? `typo${n}` : undefined))
      results.push(attempt(pupil(n), `pupil${n}`))
    }
    expect(results.filter((result) => result !== 'in')).toEqual([])
    expect(guessed).toBeLessThan(15)
  },
)

test('one address through many accounts gets slow, and leaves the browsers behind it alone', () => {
  const { clock, attempt } = startClock()
  let guessed = 0
  for (let n = 0; n < 5000; n++) {
    clock.now += minute / 100
    if (attempt({ own: `name${n % 1000}`, target: `name${n % 1000}`, address: `${network} others` }) === 'wrong') guessed++
  }
  expect(guessed).toBeLessThan(160)
  expect(attempt({ own: 'new browser', target: 'name1', address: `${network} browsers` }, 'name1')).toBe('in')
  expect(attempt({ own: 'known browser' }, 'name2')).toBe('in')
})

test('pupils whom a guesser has made for it give his address few tries back', () => {
  const { clock, attempt } = startClock()
  const address = `${network} others`
  let guessed = 0
  for (let n = 0; n < 2000; n++) {
    clock.now += minute / 100
    for (const target of [`a${n}`, `b${n}`]) if (attempt({ own: target, target, address }) === 'wrong') guessed++
    attempt({ own: `made${n}`, target: `made${n}`, address }, `made${n}`, 'guesser')
  }
  expect(guessed).toBeLessThan(400)
})

/** Lets signed-in people try behind one address, and returns what each of them gets: 'found', 'missed' or 'refused'. */
function startMisses(free: ConstructorParameters<typeof Misses>[0]) {
  const clock = { now: 0 }
  const misses = new Misses(free, () => clock.now)
  function attempt(ID: number, isRight: boolean) {
    try {
      return misses.attempt({ user: { ID, Role: roles.author, device: 0 }, ip: network }, () => isRight) ? 'found' : 'missed'
    } catch {
      return 'refused'
    }
  }
  return { clock, attempt }
}

test('30 teachers find 40 pupils each behind one address, while guessers there get nowhere', () => {
  const { clock, attempt } = startMisses({ usual: 40, own: 100, address: 1000 })
  const results = new Set<string>()
  let guessed = 0
  for (let pupil = 0; pupil < 40; pupil++)
    for (let teacher = 1; teacher <= 30; teacher++) {
      clock.now += (30 * minute) / 1200
      // 20 accounts were made for guessing.
      for (let i = 0; i < 20; i++) if (attempt(1000 + i, false) === 'missed') guessed++
      if (pupil % 3 === 1) results.add(attempt(teacher, false))
      results.add(attempt(teacher, true))
    }
  expect(results).toEqual(new Set(['found', 'missed']))
  expect(guessed).toBeLessThan(1050)
})

test('1200 people join their classes behind one address, and nobody guesses a class code', () => {
  const { clock, attempt } = startMisses({ usual: 4, own: 5, address: 100 })
  const results = new Set<string>()
  let guessed = 0
  for (let n = 1; n <= 1200; n++) {
    clock.now += (30 * minute) / 1200
    if (attempt(5000, false) === 'missed') guessed++
    // Now and then a child needs five tries.
    for (let left = n % 50 ? mistakesOf(n).length : 4; left > 0; left--) attempt(n, false)
    results.add(attempt(n, true))
  }
  expect(results).toEqual(new Set(['found']))
  expect(guessed).toBeLessThan(15)
})
