import type { Lesson } from '../../records/lesson'
import { common } from './common'
import { deviceStore } from './deviceStore'
import { sourceOnScreen } from './lessonSource'
import { copyUnsaved } from './unsaved'

/*
 * What waits on this device: work that its owner left open when he signed out, or that was unsaved when the page was closed. It
 * is stored by what it is, whose it is, and which page has left it, so that no page overwrites the work of another.
 */

export interface Left {
  /** what the next start offers to go on with, and where */
  offer?: { name: string; path: string }
  /** what was written since the copy was made, in order */
  notes?: object[]
}

type Key = [kind: string, owner: number, ...place: (string | number)[]]

const copies = deviceStore('lessons-left-open', 'lessons')
/** Each note has the key of its copy, and a number. They never wait for a large copy. */
const notes = deviceStore('notes', 'notes')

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

/** `replaced` goes in the same step, so that a page that is closed in between leaves nothing twice. */
export const putLeft = (key: Key, content: unknown, replaced?: Key) =>
  copies.run((waiting) => {
    if (replaced) waiting.delete(replaced)
    return waiting.put(content, key)
  })
export const getLeft = <T>(key: Key) => copies.run<T | undefined>((waiting) => waiting.get(key))
export const deleteLeft = (key: Key) => copies.run((waiting) => waiting.delete(key))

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

/** Returns the keys of one person's work of a kind, that of the latest page last. What another open page has left is still its own. */
export async function keysLeft(kind: string, owner: number): Promise<Key[]> {
  const range = IDBKeyRange.bound([kind, owner], [kind, owner, []])
  const keys = (await copies.run((waiting) => waiting.getAllKeys(range))) as Key[]
  // What was left by signing out belongs to its page no more.
  const pagesOf = (key: Key) => key.slice(key.indexOf(signedOut) + 1).filter((part) => String(part).startsWith('page '))
  const areLeft = await Promise.all(
    keys.map(async (key) => (await Promise.all(pagesOf(key).map(String).map(isClosed))).every(Boolean)),
  )
  return keys.filter((_, i) => areLeft[i])
}

/**
 * Passes on what a closed page has left. It belongs to this page from then on, under the key `taken`, so that no other takes it
 * too, and is deleted when `take` has copied what is still unsaved.
 */
export async function takeLeft<Content>(key: Key, take: (content: Content & Left, taken: Key) => Promise<unknown>) {
  const taken: Key = [...key, pageName]
  const content = await moveLeft<Content>(key, taken)
  if (!content) return
  await take(content, taken)
  await deleteLeft(taken)
}

/** Gives a record another key, together with the notes that belong to it, and returns it. */
async function moveLeft<Content>(key: Key, to: Key) {
  const written: object[] = await notes.run((waiting) => waiting.getAll(notesOf(key))).catch(() => [])
  let content: (Content & Left) | undefined
  await copies.run((waiting) => {
    const request: IDBRequest<(Content & Left) | undefined> = waiting.get(key)
    request.addEventListener('success', () => {
      if (!request.result) return
      content = written.length ? { ...request.result, notes: [...(request.result.notes ?? []), ...written] } : request.result
      waiting.put(content, to)
      waiting.delete(key)
    })
    return request
  }, true)
  notes.runAtOnce((waiting) => waiting.delete(notesOf(key)))
  return content
}

const notesOf = (key: Key, last = Infinity) => IDBKeyRange.bound([...key, 0], [...key, last])

/** Keeps each stroke of a surface from the moment that the pen is lifted until a copy holds it. */
export interface Notes {
  add(stroke: object, note: object): void
  /** The surface's picture has these strokes now, so that the next copy holds them. */
  merged(strokes: readonly object[]): void
  drop(strokes: readonly object[]): void
  /** The picture has changed by more than a stroke. `note` holds all that was merged. */
  replace(note: object): void
}

/**
 * Returns the copy of some work. A copy takes a moment to make, for which a page that is closed or reloaded doesn't wait, so what
 * is written meanwhile is noted stroke by stroke.
 */
export function workCopy<Content extends Left>(key: Key) {
  let isStored = false
  let isResuming = false
  let count = 0
  /** the notes in the store, by what each holds */
  const noted = new Map<object, { number: number; place: object }>()
  const merged = new Set<object>()
  for (const store of [copies, notes]) store.connect().catch(console.error)

  function drop(strokes: readonly object[]) {
    const dropped = strokes.flatMap((stroke) => noted.get(stroke) ?? [])
    for (const stroke of strokes) {
      noted.delete(stroke)
      merged.delete(stroke)
    }
    for (const { number } of dropped) notes.runAtOnce((waiting) => waiting.delete([...key, number]))
  }

  return {
    /** Returns the notes of one surface. `place` says which, and `first` returns the copy that they add to while there is none. */
    notesOn(place: object, first: () => Content): Notes {
      function add(stroke: object, note: object) {
        const number = ++count
        noted.set(stroke, { number, place })
        notes.runAtOnce((waiting) => waiting.put({ ...place, ...note }, [...key, number]))
        if (isStored) return
        isStored = true
        // It doesn't replace what is being resumed.
        copies.runAtOnce((waiting) => waiting.add(first(), key))
      }
      return {
        add,
        merged: (strokes) => strokes.forEach((stroke) => noted.has(stroke) && merged.add(stroke)),
        drop,
        replace(note) {
          const held = [...merged].filter((stroke) => noted.get(stroke)?.place === place)
          add(note, note)
          merged.add(note)
          drop(held)
        },
      }
    },
    /** Goes on with what an earlier page has left. It is this copy from then on, and the next one takes its place. */
    async resume(left: Key, goOn: (content: Content) => unknown) {
      isResuming = true
      const content = await moveLeft<Content>(left, key).catch(console.error)
      if (content) {
        isStored = true
        // What can't be shown again waits for the next start.
        await goOn(content)
      }
      isResuming = false
      await copyUnsaved()
    },
    /** Stores a copy. `read` returns what holds at least all that was merged before it is called. */
    async put(read: () => Content | Promise<Content>) {
      if (isResuming) return
      const held = [...merged]
      const content = await read()
      isStored = true
      await putLeft(key, content)
      drop(held)
    },
    async forget() {
      if (!isStored || isResuming) return
      isStored = false
      copies.runAtOnce((waiting) => waiting.delete(key))
      notes.runAtOnce((waiting) => waiting.delete(notesOf(key, count)))
      noted.clear()
      merged.clear()
    },
  }
}

/** A lesson file has the IDs of the server that it came from. */
export const lessonPlace = (id: number, inFile = sourceOnScreen().isFile) => `${inFile ? 'file' : 'server'} ${id}`

/** Returns the copy of what somebody does in a lesson. `resume` passes on what an earlier page has left. */
export function lessonCopy<Content extends Left>(kind: 'reading' | 'exercise', { ID, Title }: Pick<Lesson, 'ID' | 'Title'>) {
  const owner = common.userID
  const place = lessonPlace(ID)
  const copy = workCopy<Content>([kind, owner, place, pageName])
  return {
    ...copy,
    isOf: (lesson: Pick<Lesson, 'ID'>) => lessonPlace(lesson.ID) === place && common.userID === owner,
    offer: () => ({ name: `在《${Title}》里做的`, path: location.hash.slice(1) }),
    async resume(goOn: (content: Content) => unknown) {
      const left = (await keysLeft(kind, owner)).findLast(([, , where]) => where === place)
      if (left) await copy.resume(left, goOn)
    },
  }
}

/** Returns the offers of what the user has left, except those of a screen that is already open. */
export async function leftOffers(): Promise<NonNullable<Left['offer']>[]> {
  const keys = await Promise.all(['reading', 'exercise', 'lessons'].map((kind) => keysLeft(kind, common.userID)))
  const left = await Promise.all(keys.flat().map((key) => getLeft<Left>(key)))
  return left.flatMap((each) => (each?.offer && !location.hash.startsWith(`#${each.offer.path}`) ? [each.offer] : []))
}
