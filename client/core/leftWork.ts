import type { Lesson } from '../../records/lesson'
import { common } from './common'
import { sourceOnScreen } from './lessonSource'
import { copyUnsaved } from './unsaved'

/*
 * What waits on this device: work that its owner left open when he signed out, or that was unsaved when the page was closed. It
 * is stored by what it is, whose it is, and which page has left it, so that no page overwrites the work of another.
 */

export interface Left {
  /** what the next start offers to go on with, and where */
  offer?: { name: string; path: string }
}

type Key = [kind: string, owner: number, ...place: (string | number)[]]

const settled = (target: IDBOpenDBRequest | IDBTransaction) =>
  new Promise<void>((resolve, reject) => {
    for (const event of ['success', 'complete']) target.addEventListener(event, () => resolve())
    for (const event of ['error', 'abort']) target.addEventListener(event, () => reject(target.error))
  })

async function inStore<T>(work: (waiting: IDBObjectStore) => IDBRequest<T>): Promise<T> {
  const opening = indexedDB.open('lessons-left-open')
  opening.addEventListener('upgradeneeded', () => opening.result.createObjectStore('lessons'))
  await settled(opening)
  try {
    const transaction = opening.result.transaction('lessons', 'readwrite')
    const request = work(transaction.objectStore('lessons'))
    await settled(transaction)
    return request.result
  } finally {
    opening.result.close()
  }
}

/** A page holds the lock of this name for as long as it is open. Safari may keep a page that was left, and its locks with it. */
export const pageName = `page ${Date.now()} ${Math.random()}`
const holdName = () =>
  void globalThis.navigator?.locks?.request(
    pageName,
    () => new Promise<void>((release) => addEventListener('pagehide', () => release(), { once: true })),
  )
holdName()
globalThis.addEventListener?.('pageshow', (event) => event.persisted && holdName())

/** marks the key of what was left by signing out */
export const signedOut = 'signed out'

export const putLeft = (key: Key, content: unknown) => inStore((waiting) => waiting.put(content, key))
export const getLeft = <T>(key: Key) => inStore<T | undefined>((waiting) => waiting.get(key))
export const deleteLeft = (key: Key) => inStore((waiting) => waiting.delete(key))

/** A page that is closed or reloaded may hold its lock until after the next one has started. */
const maxClosingMs = 2000

async function isClosed(page: string) {
  if (page === pageName) return false
  // Without HTTPS there are no locks, and no page is known to be open.
  if (!navigator.locks) return true
  const signal = AbortSignal.timeout(maxClosingMs)
  if (await navigator.locks.request(page, { mode: 'shared', signal }, () => true).catch(() => false)) return true
  // On a busy device the time may be over before the answer is heard.
  const { held = [] } = await navigator.locks.query()
  return !held.some(({ name, mode }) => name === page && mode === 'exclusive')
}

/** Returns the keys of one person's work of a kind. What another open page has left is still its own. */
export async function keysLeft(kind: string, owner: number): Promise<Key[]> {
  const range = IDBKeyRange.bound([kind, owner], [kind, owner, []])
  const keys = (await inStore((waiting) => waiting.getAllKeys(range))) as Key[]
  // What was left by signing out belongs to its page no more.
  const pagesOf = (key: Key) => key.slice(key.indexOf(signedOut) + 1).filter((part) => String(part).startsWith('page '))
  const areLeft = await Promise.all(
    keys.map(async (key) => (await Promise.all(pagesOf(key).map(String).map(isClosed))).every(Boolean)),
  )
  return keys.filter((_, i) => areLeft[i])
}

/**
 * Passes on what a closed page has left. It belongs to this page from then on, so that no other takes it too, and is deleted when
 * `take` has copied what is still unsaved.
 */
export async function takeLeft<Content>(key: Key, take: (content: Content) => Promise<unknown>) {
  const taken: Key = [...key, pageName]
  const content = await inStore<Content | undefined>((waiting) => {
    const request = waiting.get(key)
    request.addEventListener('success', () => {
      if (!request.result) return
      waiting.put(request.result, taken)
      waiting.delete(key)
    })
    return request
  })
  if (!content) return
  await take(content)
  await deleteLeft(taken)
}

/** A lesson file has the IDs of the server that it came from. */
export const lessonPlace = (id: number, inFile = sourceOnScreen().isFile) => `${inFile ? 'file' : 'server'} ${id}`

/** Returns the copy of what somebody does in a lesson. `resume` passes on what an earlier page has left. */
export function lessonCopy<Content extends object>(kind: 'reading' | 'exercise', { ID, Title }: Pick<Lesson, 'ID' | 'Title'>) {
  const owner = common.userID
  const place = lessonPlace(ID)
  const key: Key = [kind, owner, place, pageName]
  return {
    lessonID: ID,
    put: (content: Content) =>
      putLeft(key, { ...content, offer: { name: `在《${Title}》里做的`, path: location.hash.slice(1) } } satisfies Left),
    forget: () => deleteLeft(key),
    async resume(goOn: (content: Content) => void) {
      const left = (await keysLeft(kind, owner)).find(([, , where]) => where === place)
      if (!left) return
      await takeLeft<Content>(left, (content) => {
        goOn(content)
        return copyUnsaved()
      })
    },
  }
}

/** Returns the offers of what the user has left, except those of a screen that is already open. */
export async function leftOffers(): Promise<NonNullable<Left['offer']>[]> {
  const keys = await Promise.all(['reading', 'exercise', 'lessons'].map((kind) => keysLeft(kind, common.userID)))
  const left = await Promise.all(keys.flat().map((key) => getLeft<Left>(key)))
  return left.flatMap((each) => (each?.offer && !location.hash.startsWith(`#${each.offer.path}`) ? [each.offer] : []))
}
