import { watch } from 'vue'
import type { FileLesson } from '../../records/lessonFile'
import { withSpinner } from '../core/api/http'
import { common } from '../core/common'
import { sourceOnScreen } from '../core/lessonSource'
import { deleteLeft, findLeft, getLeft, type Left, type LeftWork, lessonPlace, putLeft, takeLeft } from '../core/leftWork'
import { pageName } from '../core/openPages'
import { holdWork, mayLeave } from '../core/unsaved'
import { saveLessonFile } from '../lessons/exportFile'
import { addLessons, exportLessons } from './lessonList'
import { deletePages, getPages, leavePages, storePages } from './leftPages'
import { objectUrlsIn, urlsIn } from './objectUrls'
import { isSaved } from './snapshots'
import { countOnFrom, lessons, resuming } from './store'

/*
 * Open lessons belong to whoever was signed in. When he signs out, or somebody else signs in, they leave the page and wait in
 * the browser's database until he comes back. Those of a guest stay open when he signs in.
 */

interface LeftOpen extends Left {
  /** Their pages are stored apart, and in older copies here. */
  lessons: readonly FileLesson[]
  pages?: Parameters<typeof getPages>[0][]
  /** the IDs of those with changes that are in no file */
  unsaved: number[]
  /** The object URLs in the lessons, which end with the page. Each medium is stored once, under its URL. */
  urls: string[]
}

/** Safari's private windows store no blobs. Older copies are blobs. */
interface LeftMedium {
  type: string
  content: ArrayBuffer
}

let owner = common.userID
/** the media of this page that are stored */
const storedMedia = new Set<string>()

let isStored = false

/** what an earlier page has left, whose lessons are open again. The next copy takes its place. */
let resumed: LeftWork['id'] | undefined

const copyID = `lessons ${pageName}`

async function store(signedOut = false) {
  isStored = true
  const [listed, replaced] = [lessons.value, resumed]
  const own = listed.map((lesson) => ({ ...lesson, itemvs: [] }))
  const pages = []
  for (const lesson of listed) pages.push(await storePages(owner, lesson))
  const urls = [...new Set([...urlsIn(own), ...pages.flat().flatMap((page) => page.urls)])]
  for (const url of urls) {
    if (storedMedia.has(url)) continue
    const medium = await (await fetch(url)).blob()
    const content: LeftMedium = { type: medium.type, content: await medium.arrayBuffer() }
    await putLeft({ id: url, kind: 'medium', owner, content })
    storedMedia.add(url)
  }
  const unsaved = listed.filter((lesson) => !isSaved(lesson)).map(({ ID }) => ID)
  const offer = unsaved.length ? { name: '打开的课件文件', path: '/offlinefile' } : undefined
  const content: LeftOpen = { lessons: own, pages: pages.map((stored) => stored.map(({ key }) => key)), unsaved, urls, offer }
  const id = signedOut ? `${copyID} signed out` : copyID
  await putLeft({ id, kind: 'lessons', owner, signedOut, content }, replaced)
}

async function forget() {
  if (!isStored) return
  isStored = false
  await deleteLeft(copyID)
  for (const url of storedMedia) await deleteLeft(url)
  storedMedia.clear()
  await deletePages()
}

const isChanged = (lesson: FileLesson) => !isSaved(lesson)
const fileChanges = holdWork({
  goesWith: 'tab',
  name: () => '打开的课件文件里的改动',
  isUnsaved: () => lessons.value.some(isChanged),
  save: () => exportLessons(lessons.value.filter(isChanged), saveLessonFile),
  // What is written in a lesson file can't go on without the lesson, and a stroke takes less time than to copy that. Once its media
  // are stored, they aren't stored again each time that it is played.
  isNeeded: () => lessons.value.length > 0 && (isStored || (!!sourceOnScreen().isFile && common.showLesson)),
  putAside: () => store(),
  forget,
})

/**
 * Puts the open lessons aside for their owner, before the page is reloaded for somebody else. Returns whether it may go: where
 * the device has no room for them, or a private window keeps no files, their owner is asked about unsaved changes.
 */
export async function leaveLessons(): Promise<boolean> {
  if (!owner || !lessons.value.length) return true
  try {
    await withSpinner(store(true))
    // From now on they are no copy of this page, which would delete it.
    storedMedia.clear()
    leavePages()
    lessons.value = []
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
    // The lessons of a guest are now the user's.
    if (!owner) await forget()
    owner = user
    if (!isAnother) return
    location.hash = '#/'
    location.reload()
  },
)

/** Opens lessons again. Those of a closed page are wanted only if something was done in them that is not saved. */
async function resume({ lessons: left, pages = [], unsaved, urls }: LeftOpen, { id, signedOut }: LeftWork) {
  const user = common.userID
  const works = [...(await findLeft('reading', user)), ...(await findLeft('exercise', user))]
  const places = new Set(works.map(({ place }) => place))
  const hasWork = unsaved.length > 0 || left.some(({ ID }) => places.has(lessonPlace(ID, true)))
  if (hasWork || signedOut) {
    for (const [i, keys] of pages.entries()) left[i]!.itemvs = await getPages(keys)
    countOnFrom(left)
    const restored = new Map<unknown, string>()
    for (const url of urls) {
      const medium = await getLeft<LeftMedium | Blob>(url)
      if (!medium) continue
      const content = medium instanceof Blob ? medium : medium.content
      restored.set(url, URL.createObjectURL(new Blob([content], { type: medium.type })))
    }
    for (const { url, field, records } of left.flatMap((lesson) => [...objectUrlsIn(lesson)]))
      records.at(-1)![field] = restored.get(url)
    const saved = left.filter(({ ID }) => !unsaved.includes(ID))
    addLessons(left, false, saved)
    resumed = id
  }
  // It is copied for this page before the old copy goes.
  if (hasWork) await fileChanges.putAside!()
  for (const url of urls) await deleteLeft(url)
  await deletePages(pages.flat())
}

/** Opens the lessons again that the user had left open, also those of a page that was closed with unsaved changes. */
export function resumeLessons() {
  const resumeAll = async () => {
    for (const left of await findLeft<LeftOpen>('lessons', common.userID))
      await takeLeft(left, (content) => resume(content, left))
  }
  resuming.lessons = resumeAll().catch(console.error)
}
