import { roles } from '../../records/user'
import { type Call, refuse } from './endpoint'
import { networkOf, Throttle, tooManyTries } from './throttle'

/** A try at a password, by the keys of the counts that it adds to. */
export interface Guess {
  /** who tries, and at what */
  own: string
  /** the account, where many people can try at one */
  target?: string
  /** the address, where many people share one */
  address?: string
}

/** the mistakes that a child makes before he gets in */
const usualMistakes = 2

/** more pupils than one teacher signs in within an hour */
const largestClass = 100

/**
 * The rule against guessing passwords: guessing is slow, and a crowd behind one address isn't.
 *
 * Whoever mistypes has some free tries, and then waits longer each time. Strangers also share two counts: one for the account,
 * against guessing it from many addresses, and one for the address, against trying many accounts. A browser that has signed in
 * to an account before only has its own count there. So a pupil can't keep his teacher out, and a new address of the school
 * locks nobody out. Success takes back the mistakes that belong to it. Some belong to no account, such as a mistyped name: the
 * first success of somebody within an hour takes back as many of his address as a child makes. A guesser could make pupils for
 * that, so those of one teacher do it for one class.
 */
export class Guesses {
  private readonly own: Throttle
  private readonly byTarget: Throttle
  private readonly byAddress: Throttle
  /** who has succeeded within the last hour, and whose pupils */
  private readonly successes: Throttle

  constructor(now?: () => number) {
    this.own = new Throttle(5, 15, now)
    // The owner of an account waits a minute at most, even in a new browser.
    this.byTarget = new Throttle(20, 1, now)
    // A whole school shares it. When somebody has used it up, newcomers there wait a minute at most.
    this.byAddress = new Throttle(100, 1, now)
    this.successes = new Throttle(1, 60, now)
  }

  private countsOf({ own, target, address }: Guess) {
    const counts: [Throttle, string | undefined][] = [
      [this.own, own],
      [this.byTarget, target],
      [this.byAddress, address],
    ]
    return counts.filter((count): count is [Throttle, string] => count[1] !== undefined)
  }

  /** Returns the seconds until the next try is allowed, 0 for now. */
  wait = (guess: Guess) => Math.max(...this.countsOf(guess).map(([throttle, key]) => throttle.wait(key)))

  /** Counts a try before it is checked, so that many at once are no way around the limits. */
  count(guess: Guess) {
    for (const [throttle, key] of this.countsOf(guess)) throttle.count(key)
  }

  /** Takes back a try that was right, and the mistakes before it. */
  succeed({ own, target, address }: Guess, person: string, teacher = person) {
    const tries = this.own.forget(own)
    if (target !== undefined) this.byTarget.forgive(target, tries)
    const family = `family of ${teacher}`
    const forgives = !this.successes.forget(person) && this.successes.tried(family) < largestClass
    this.successes.count(person)
    if (forgives) this.successes.count(family)
    if (address !== undefined) this.byAddress.forgive(address, forgives ? 1 + usualMistakes : 1)
  }
}

/** how many misses within an hour are free: those that everybody makes, all of one person's, and those of one address */
interface FreeMisses {
  usual: number
  own: number
  address: number
}

/**
 * The rule against people who are signed in and guess login names or class codes. Only misses count, so a school may find and
 * invite all its pupils at once. Those of one address share a count, against many accounts made for guessing. It only holds
 * people who have missed more often than usual, so that a guesser doesn't stop the school around him.
 */
export class Misses {
  private readonly own: Throttle
  private readonly byAddress: Throttle

  constructor(
    private readonly free: FreeMisses,
    now?: () => number,
  ) {
    this.own = new Throttle(free.own, 15, now)
    this.byAddress = new Throttle(free.address, 15, now)
  }

  /**
   * Returns what `find` finds. Whoever has to wait is refused before anything is looked up. Administrators see everything
   * anyway.
   */
  attempt<Found>({ user, ip }: Pick<Call, 'user' | 'ip'>, find: () => Found): Found {
    if (user.Role === roles.administrator) return find()
    const [person, address] = [String(user.ID), networkOf(ip)]
    const isSuspect = this.own.tried(person) > this.free.usual
    const wait = Math.max(this.own.wait(person), isSuspect ? this.byAddress.wait(address) : 0)
    if (wait) refuse(tooManyTries(wait))
    const found = find()
    if (!found) {
      this.own.count(person)
      this.byAddress.count(address)
    }
    return found
  }
}
