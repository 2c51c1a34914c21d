import { watch } from 'vue'
import type { FileLesson } from '../../records/lessonFile'
import { withSpinner } from '../core/api/http'
import { common } from '../core/common'
import { mayLeave } from '../core/unsaved'
import { addLessons, fileChanges } from './lessonList'
import { objectUrlsIn, urlsIn } from './objectUrls'
import { isSaved } from './snapshots'
import { countOnFrom, lessons } from './store'

/*
 * Open lessons belong to whoever was signed in. When he signs out, or somebody else signs in, they leave the page and wait in
 * the browser's database until he comes back. Those of a guest stay open when he signs in.
 */

interface LeftOpen {
  lessons: FileLesson[]
  /** the IDs of those with changes that are in no file */
  unsaved: number[]
  /** by the object URLs in the lessons, which end with the page */
  media: Map<string, Blob>
}

const settled = (target: IDBOpenDBRequest | IDBTransaction) =>
  new Promise<void>((resolve, reject) => {
    for (const event of ['success', 'complete']) target.addEventListener(event, () => resolve())
    for (const event of ['error', 'abort']) target.addEventListener(event, () => reject(target.error))
  })

/** Does one thing with the lessons that wait, which are stored by their owners' IDs. */
async function amongWaiting<T>(work: (waiting: IDBObjectStore) => IDBRequest<T>): Promise<T> {
  const opening = indexedDB.open('lessons-left-open')
  opening.addEventListener('upgradeneeded', () => opening.result.createObjectStore('lessons'))
  await settled(opening)
  const transaction = opening.result.transaction('lessons', 'readwrite')
  const request = work(transaction.objectStore('lessons'))
  await settled(transaction).finally(() => opening.result.close())
  return request.result
}

let owner = common.userID

async function store() {
  const media: LeftOpen['media'] = new Map()
  for (const url of urlsIn(lessons.value)) media.set(url, await (await fetch(url)).blob())
  const unsaved = lessons.value.filter((lesson) => !isSaved(lesson)).map(({ ID }) => ID)
  await amongWaiting((waiting) => waiting.put({ lessons: lessons.value, unsaved, media }, owner))
  lessons.value = []
}

/**
 * Puts the open lessons aside for their owner, before the page is reloaded for somebody else. Returns whether it may go: where
 * the device has no room for them, or a private window keeps no files, their owner is asked about unsaved changes.
 */
export async function leaveLessons(): Promise<boolean> {
  if (!owner || !lessons.value.length) return true
  try {
    await withSpinner(store())
    return true
  } catch (error) {
    console.error(error)
    return mayLeave(fileChanges)
  }
}

watch(
  () => common.userID,
  async (user) => {
    if (!user || user === owner) return
    const isAnother = owner && lessons.value.length
    await leaveLessons()
    owner = user
    if (!isAnother) return
    location.hash = '#/'
    location.reload()
  },
)

/** Opens the lessons again that the user had left open. */
export async function resumeLessons() {
  const user = common.userID
  const left: LeftOpen | undefined = user ? await amongWaiting((waiting) => waiting.get(user)) : undefined
  if (!left) return
  countOnFrom(left.lessons)
  const urls = new Map<unknown, string>([...left.media].map(([url, medium]) => [url, URL.createObjectURL(medium)]))
  for (const { url, field, records } of left.lessons.flatMap((lesson) => [...objectUrlsIn(lesson)]))
    records.at(-1)![field] = urls.get(url)
  addLessons(
    left.lessons,
    false,
    left.lessons.filter(({ ID }) => !left.unsaved.includes(ID)),
  )
  await amongWaiting((waiting) => waiting.delete(user))
}
