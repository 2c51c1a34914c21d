import { watch } from 'vue'

/** Restores fields from local storage and writes every later change back. An empty value removes its key. */
export function persist<S extends Record<F, string | number>, F extends keyof S>(state: S, fieldOf: Record<string, F>) {
  for (const [key, field] of Object.entries(fieldOf)) {
    const text = localStorage.getItem(key)
    if (text) state[field] = (typeof state[field] === 'number' ? Number(text) || 0 : text) as S[F]
    watch(
      () => state[field],
      (value) => (value ? localStorage.setItem(key, String(value)) : localStorage.removeItem(key)),
      { flush: 'sync', immediate: true },
    )
  }
}
