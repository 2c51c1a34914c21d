const second = 1000
const minute = 60 * second

/**
 * Slows guessing down: after `free` failures under one key there is a wait of ten seconds, doubled by each further one up
 * to a quarter of an hour. What nobody touched for an hour is forgotten.
 */
export class Throttle {
  private readonly failures = new Map<string, { count: number; last: number }>()

  constructor(
    private readonly free: number,
    private readonly now = Date.now,
  ) {}

  /** Seconds until the next try counts, 0 for at once. */
  wait(key: string): number {
    const { count, last } = this.failures.get(key) ?? { count: 0, last: 0 }
    if (count < this.free) return 0
    const pause = Math.min(10 * second * 2 ** (count - this.free), 15 * minute)
    return Math.max(0, Math.ceil((last + pause - this.now()) / second))
  }

  fail(key: string) {
    const count = (this.failures.get(key)?.count ?? 0) + 1
    // Put last, so that the map stays in the order of their age.
    this.failures.delete(key)
    this.failures.set(key, { count, last: this.now() })
    for (const [old, { last }] of this.failures) {
      if (last > this.now() - 60 * minute) break
      this.failures.delete(old)
    }
  }

  /** Takes one failure back. */
  forgive(key: string) {
    const failure = this.failures.get(key)
    if (failure && --failure.count === 0) this.forget(key)
  }

  forget(key: string) {
    this.failures.delete(key)
  }
}
