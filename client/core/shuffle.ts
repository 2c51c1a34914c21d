/** Returns a copy in uniformly random order. */
export function shuffled<T>(list: readonly T[]): T[] {
  const mixed = [...list]
  for (let last = mixed.length - 1; last > 0; last--) {
    const any = Math.floor(Math.random() * (last + 1))
    ;[mixed[last], mixed[any]] = [mixed[any]!, mixed[last]!]
  }
  return mixed
}
