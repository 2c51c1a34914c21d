import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto'
import { roles } from '../../records/user'
import { type Call, refuse } from './endpoint'

/*
 * The rule against guessing, which docs/installing.md explains to schools. Wrong tries count for some minutes: in a browser in
 * which the account has signed in before for that browser alone, in all others for the account. An address at which too many
 * accounts were tried in vain is closed to strange browsers.
 */

const minutes = 15
const maxTries = 10
const maxAccountsPerAddress = 100

/** Of names and codes that don't exist, a crowd mistypes many and never corrects them. */
const mistypesPerAccount = 10

export interface Guess {
  /** for whom or what a wrong try counts: a known browser, a person, or the name of the account that strangers try */
  counted: string
  /** where strangers try from */
  address?: string
  /** the account that they try there, if it exists */
  account?: number
}

/** Returns what counts as one address: of IPv6 the network of 64 bits, since every household has as many addresses. */
export function networkOf(ip: string): string {
  const mapped = ip.match(/^::ffff:(\d+\.\d+\.\d+\.\d+)$/i)
  if (mapped || !ip.includes(':')) return mapped?.[1] ?? ip
  const [before = '', after] = ip.split('::')
  const groups = [before, after].map((part) => part?.split(':').filter(Boolean) ?? [])
  const omitted = after === undefined ? 0 : 8 - groups.flat().length
  const all = [...groups[0]!, ...Array<string>(omitted).fill('0'), ...groups[1]!]
  const network = all.slice(0, 4).map((group) => parseInt(group, 16).toString(16))
  return network.join(':')
}

export class Guesses {
  /** oldest first, in milliseconds of the process, whose clock nobody can set back */
  private wrong: (Guess & { time: number })[] = []

  constructor(
    private readonly max = maxTries,
    private readonly now = () => performance.now(),
  ) {}

  /** Returns the seconds until the next try is allowed, 0 for now. */
  wait({ counted, address }: Guess): number {
    const start = this.now() - minutes * 60_000
    this.wrong = this.wrong.filter(({ time }) => time > start)
    const own = this.wrong.filter((guess) => guess.counted === counted)
    const there = this.wrong.filter((guess) => address && guess.address === address)
    // Every account counts once there.
    const tried = [...new Map(there.map((guess) => [guess.account ?? guess, guess])).values()]
    let sum = 0
    const last = tried.findLast(({ account }) => (sum += account ? 1 : 1 / mistypesPerAccount) >= maxAccountsPerAddress)
    const end = Math.max(own.at(-this.max)?.time ?? start, last?.time ?? start)
    return Math.ceil((end - start) / 1000)
  }

  /** Refuses a try that has to wait. */
  check(guess: Guess) {
    const wait = this.wait(guess)
    if (wait) refuse(`尝试次数过多，请${wait}秒后再试！`)
  }

  /** Counts a wrong try, or one that is still being checked. */
  count(guess: Guess) {
    this.wrong.push({ ...guess, time: this.now() })
    if (guess.address && this.wait(guess)) console.log(`从 ${guess.address} 试错了太多次，可能有人在猜密码。`)
  }

  private isLike = (one: Guess) => (other: Guess) => one.counted === other.counted && one.address === other.address

  hasTried = (guess: Guess) => this.wrong.some(this.isLike(guess))

  /** Forgets what was wrong before a right try. */
  succeed(guess: Guess) {
    const isLike = this.isLike(guess)
    this.wrong = this.wrong.filter((other) => !isLike(other))
  }

  /** Lets somebody who is signed in find what he has to know the name or the code of. Administrators see everything anyway. */
  find<Found>({ user, ip }: Pick<Call, 'user' | 'ip'>, find: () => Found): Found {
    if (user.Role === roles.administrator) return find()
    const guess = { counted: String(user.ID), address: networkOf(ip) }
    this.check(guess)
    const found = find()
    if (!found) this.count(guess)
    return found
  }
}

/** A tablet of a class knows all its children. */
const maxAccountsPerBrowser = 40

/**
 * Reads which accounts know the sender's browser. Its cookie holds a random ID and a signed token for each of them, so the server
 * keeps no list. A new password makes every browser strange: who knew the old one may have collected tokens.
 */
export function browserOf({ cookies }: Pick<Call, 'cookies'>, key: Buffer) {
  const [, value = randomBytes(12).toString('base64url')] = /(?:^|; ?)known=([\w.-]+)/.exec(cookies) ?? []
  const [id, ...tokens] = value.split('.')
  const tokenFor = (account: { ID: number; Password: string }) =>
    createHmac('sha256', key).update(`${id} ${account.ID} ${account.Password}`).digest('base64url')
  const isEqual = (a: string, b: string) => a.length === b.length && timingSafeEqual(Buffer.from(a), Buffer.from(b))
  return {
    /** Returns the browser's token for an account, undefined if it is strange to it. */
    knownAs(account: { ID: number; Password: string }) {
      const token = tokenFor(account)
      return tokens.some((other) => isEqual(other, token)) ? token : undefined
    },
    /** Returns the cookie of a browser in which an account has signed in. */
    cookieWith(account: { ID: number; Password: string }) {
      const known = [...new Set([tokenFor(account), ...tokens])].slice(0, maxAccountsPerBrowser)
      return `known=${[id, ...known].join('.')}; Path=/user/login; Max-Age=34560000; HttpOnly; SameSite=Strict`
    },
  }
}
