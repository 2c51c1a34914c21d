const second = 1000
const minute = 60 * second
const hour = 60 * minute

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
 * Limits the rate of tries under a key. After `freeTries` there is a wait of ten seconds, which each further try doubles, up to
 * `maxMinutes`. A try is forgotten after an hour. Time is that of the process, which nobody can set back.
 */
export class Throttle {
  /** the times of the tries under each key */
  private readonly tries = new Map<string, number[]>()

  constructor(
    private readonly freeTries: number,
    private readonly maxMinutes = 15,
    private readonly now = () => performance.now(),
  ) {}

  private isRecent = (time: number) => time > this.now() - hour
  private recent = (key: string) => (this.tries.get(key) ?? []).filter(this.isRecent)

  /** Returns the seconds until the next try is allowed, 0 for now. */
  wait(key: string): number {
    const times = this.recent(key)
    if (times.length < this.freeTries) return 0
    const pause = Math.min(10 * second * 2 ** (times.length - this.freeTries), this.maxMinutes * minute)
    return Math.max(0, Math.ceil((times.at(-1)! + pause - this.now()) / second))
  }

  /** Returns how many tries are remembered. */
  tried = (key: string) => this.recent(key).length

  count(key: string) {
    for (const [old, times] of this.tries) {
      if (this.isRecent(times.at(-1)!)) break
      this.tries.delete(old)
    }
    const times = [...this.recent(key), this.now()]
    // The key is inserted anew, so that the map stays sorted by age.
    this.tries.delete(key)
    this.tries.set(key, times)
  }

  /** Takes the last tries back. A wait that they began ends too. */
  forgive(key: string, count = 1) {
    const times = this.recent(key)
    if (times.length > count) this.tries.set(key, times.slice(0, times.length - count))
    else this.tries.delete(key)
  }

  /** Forgets a key and returns how many tries it had. */
  forget(key: string): number {
    const tries = this.tried(key)
    this.tries.delete(key)
    return tries
  }
}
