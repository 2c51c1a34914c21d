import { expect, test } from 'vitest'
import { type Guess, Guesses } from './guesses'

const minute = 60_000
const network = '202.96.1.1'

/** Lets time run from one try to the next, and returns a function that tries: 'in', 'wrong' or 'wait'. */
function startClock() {
  const clock = { now: 0 }
  const guesses = new Guesses(() => clock.now)
  function attempt(guess: Guess, person?: string) {
    if (guesses.wait(guess)) return 'wait'
    guesses.count(guess)
    if (!person) return 'wrong'
    guesses.succeed(guess, person)
    return 'in'
  }
  return { clock, attempt }
}

/** How a third of the crowd begins: once or twice a wrong name or a wrong password. */
const mistakesOf = (n: number) => (n % 3 ? [] : n % 2 ? ['name'] : n % 4 ? ['password'] : ['name', 'password'])

test.each(['with its own browser each', 'without cookies'])(
  'on the first school day 330 pupils get in behind one address, %s, and a guesser there gets nowhere',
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
    for (let n = 0; n < 330; n++) {
      clock.now += (10 * minute) / 330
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

test('at a parents’ evening 200 join their classes behind one address, and nobody guesses a class code', () => {
  const { clock, attempt } = startClock()
  const results: string[] = []
  let guessed = 0
  for (let n = 0; n < 200; n++) {
    clock.now += (10 * minute) / 200
    if (attempt({ own: 'guesser 3', address: network }) === 'wrong') guessed++
    // A parent takes the code of another class, or mistypes his own.
    for (const mistake of mistakesOf(n)) attempt({ own: `${n} ${mistake === 'name' ? 1 : 2}`, address: network })
    results.push(attempt({ own: `${n} 2`, address: network }, String(n)))
  }
  expect(results.filter((result) => result !== 'in')).toEqual([])
  expect(guessed).toBeLessThan(15)
})
