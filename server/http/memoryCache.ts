/** Keeps values up to a total size in bytes, and drops those that were unused for longest. */
export class MemoryCache<Value extends { size: number }> {
  private readonly values = new Map<string, Value>()
  private size = 0

  constructor(private readonly maxSize: number) {}

  get(key: string): Value | undefined {
    const value = this.values.get(key)
    // The key is inserted anew, so that the map stays sorted by last use.
    if (value && this.values.delete(key)) this.values.set(key, value)
    return value
  }

  set(key: string, value: Value): Value {
    this.size += value.size - (this.values.get(key)?.size ?? 0)
    this.values.set(key, value)
    for (const [oldest, { size }] of this.values) {
      if (this.size <= this.maxSize) break
      this.values.delete(oldest)
      this.size -= size
    }
    return value
  }
}
