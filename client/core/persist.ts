import { watch } from 'vue'

/**
 * Fields that outlive the page: each is restored from local storage under its key, and every later change is kept there.
 * An empty value leaves no key behind.
 */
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
