/*
 * Where the browser blocks all storage, it throws as soon as a page looks at it. Playing needs none, so the page then remembers in
 * memory what it would store, and leaves no work on the device.
 */

function memoryStorage(): Pick<Storage, 'getItem' | 'setItem' | 'removeItem' | 'clear'> {
  const stored = new Map<string, string>()
  return {
    getItem: (key) => stored.get(key) ?? null,
    setItem: (key, value) => void stored.set(key, value),
    removeItem: (key) => void stored.delete(key),
    clear: () => stored.clear(),
  }
}

/** Returns whether storage is blocked. */
export function replaceBlockedStorage(): boolean {
  try {
    localStorage.getItem('')
    return false
  } catch {
    for (const name of ['localStorage', 'sessionStorage']) Object.defineProperty(window, name, { value: memoryStorage() })
    Object.defineProperty(window, 'indexedDB', { value: undefined })
    return true
  }
}
