const second = 1000
const minute = 60 * second

/** Returns the message for somebody who must wait this many seconds. */
export const tooManyTries = (wait: number) => `尝试次数过多，请${wait}秒后再试！`

/** Returns what counts as one address: of IPv6 the network of 64 bits, since every household has as many addresses. */
export function networkOf(ip: string): string {
  const mapped = ip.match(/^::ffff:(\d+\.\d+\.\d+\.\d+)$/i)
  if (mapped || !ip.includes(':')) return mapped?.[1] ?? ip
  const [before = '', after] = ip.split('::')
  const groups = [before, after].map((part) => part?.split(':').filter(Boolean) ?? [])
  const omitted = after === undefined ? 0 : 8 - groups.flat().length
  const all = [...groups[0]!, ...Array<string>(omitted).fill('0'), ...groups[1]!]
  return all
    .slice(0, 4)
    .map((group) => parseInt(group, 16).toString(16))
    .join(':')
}

/**
 * Limits the rate of attempts under a key. After `freeTries` there is a wait of ten seconds, which each further try doubles,
 * up to `maxMinutes`. A key is forgotten an hour after its last try. Time is that of the process, which nobody can set back.
 */
export class Throttle {
  private readonly tries = new Map<string, { count: number; last: number }>()

  constructor(
    private readonly freeTries: number,
    private readonly maxMinutes = 15,
    private readonly now = () => performance.now(),
  ) {}

  /** Returns the seconds until the next try is allowed, 0 for now. */
  wait(key: string): number {
    const { count, last } = this.tries.get(key) ?? { count: 0, last: 0 }
    if (count < this.freeTries) return 0
    const pause = Math.min(10 * second * 2 ** (count - this.freeTries), this.maxMinutes * minute)
    return Math.max(0, Math.ceil((last + pause - this.now()) / second))
  }

  count(key: string) {
    for (const [old, { last }] of this.tries) {
      if (last > this.now() - 60 * minute) break
      this.tries.delete(old)
    }
    const count = (this.tries.get(key)?.count ?? 0) + 1
    // The key is inserted anew, so that the map stays sorted by age.
    this.tries.delete(key)
    this.tries.set(key, { count, last: this.now() })
  }

  /** Takes tries back. */
  forgive(key: string, count = 1) {
    const tried = this.tries.get(key)
    if (tried && (tried.count -= count) <= 0) this.forget(key)
  }

  /** Forgets a key and returns how many tries it had. */
  forget(key: string): number {
    const count = this.tries.get(key)?.count ?? 0
    this.tries.delete(key)
    return count
  }
}
