import { deviceStore } from './deviceStore'
import type { LeftWork } from './leftWork'

/*
 * Work that an earlier version of this client has left on the device. Its keys were lists: kind, owner, then what the kind wanted,
 * with the page that held it, or 'signed out'.
 */

type Key = (string | number)[]
const database = 'lessons-left-open'
const copies = deviceStore(database, 'lessons')
const notes = deviceStore('notes', 'notes')

function recordOf(key: Key, content: unknown): LeftWork {
  const [kind, owner, place] = key as [LeftWork['kind'], number, string]
  const signedOutAt = key.indexOf('signed out')
  const page = key.slice(signedOutAt + 1).findLast((part) => String(part).startsWith('page '))
  // Media are found by their URL, and pages by the key that their lesson names.
  const id = kind === 'medium' ? place : key
  return { id, kind, owner, place, page: String(page ?? ''), signedOut: signedOutAt >= 0, time: 0, content }
}

/** Passes on what earlier versions have left, and deletes it there. */
export async function moveOlderCopies(put: (work: LeftWork) => Promise<unknown>) {
  if (!(await indexedDB.databases()).some(({ name }) => name === database)) return
  // A page of that version may still be open.
  const { held = [] } = (await navigator.locks?.query()) ?? {}
  for (const key of (await copies.run((store) => store.getAllKeys())) as Key[]) {
    if (held.some(({ name }) => key.includes(name!))) continue
    const content = await copies.run((store) => store.get(key))
    const range = IDBKeyRange.bound([...key, 0], [...key, Infinity])
    const written = await notes.run((store) => store.getAll(range))
    await put(recordOf(key, written.length ? { ...content, notes: [...(content.notes ?? []), ...written] } : content))
    await copies.run((store) => store.delete(key))
    await notes.run((store) => store.delete(range))
  }
}
