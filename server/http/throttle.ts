const second = 1000
const minute = 60 * second

/** Returns the message for somebody who must wait this many seconds. */
export const tooManyTries = (wait: number) => `尝试次数过多，请${wait}秒后再试！`

/**
 * Limits the rate of attempts under a key. After `freeTries` there is a wait of ten seconds, which each further try doubles,
 * up to 15 minutes. A key is forgotten an hour after its last try.
 */
export class Throttle {
  private readonly tries = new Map<string, { count: number; last: number }>()

  constructor(
    private readonly freeTries: number,
    private readonly now = Date.now,
  ) {}

  /** Returns the seconds until the next try is allowed, 0 for now. */
  wait(key: string): number {
    const { count, last } = this.tries.get(key) ?? { count: 0, last: 0 }
    if (count < this.freeTries) return 0
    const pause = Math.min(10 * second * 2 ** (count - this.freeTries), 15 * minute)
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
