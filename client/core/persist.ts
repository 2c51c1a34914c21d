import { watch } from 'vue'

/**
 * Restores fields from local storage and writes every later change back. An empty value removes its key. Returns a function that
 * writes all of them again, since another tab may have stored others.
 */
export function persist<S extends Record<F, string | number>, F extends keyof S>(state: S, fieldOf: Record<string, F>) {
  const store = (key: string, value: string | number) =>
    value ? localStorage.setItem(key, String(value)) : localStorage.removeItem(key)
  const fields = Object.entries(fieldOf)
  for (const [key, field] of fields) {
    const text = localStorage.getItem(key)
    if (text) state[field] = (typeof state[field] === 'number' ? Number(text) || 0 : text) as S[F]
    watch(
      () => state[field],
      (value) => store(key, value),
      { flush: 'sync', immediate: true },
    )
  }
  return () => fields.forEach(([key, field]) => store(key, state[field]))
}
