const second = 1000
const minute = 60 * second

/**
 * Slows down whoever tries too often: after `free` tries under one key there is a wait of ten seconds, doubled by each
 * further one up to a quarter of an hour. What nobody touched for an hour is forgotten.
 */
export class Throttle {
  private readonly tries = new Map<string, { count: number; last: number }>()

  constructor(
    private readonly free: number,
    private readonly now = Date.now,
  ) {}

  /** Seconds until the next try counts, 0 for at once. */
  wait(key: string): number {
    const { count, last } = this.tries.get(key) ?? { count: 0, last: 0 }
    if (count < this.free) return 0
    const pause = Math.min(10 * second * 2 ** (count - this.free), 15 * minute)
    return Math.max(0, Math.ceil((last + pause - this.now()) / second))
  }

  count(key: string) {
    for (const [old, { last }] of this.tries) {
      if (last > this.now() - 60 * minute) break
      this.tries.delete(old)
    }
    const count = (this.tries.get(key)?.count ?? 0) + 1
    // Put last, so that the map stays in the order of their age.
    this.tries.delete(key)
    this.tries.set(key, { count, last: this.now() })
  }

  /** Takes one try back. */
  forgive(key: string) {
    const tried = this.tries.get(key)
    if (tried && --tried.count === 0) this.forget(key)
  }

  forget(key: string) {
    this.tries.delete(key)
  }
}
