import type { FileLesson } from '../../records/lessonFile'
import { deleteLeft, getLeft, putLeft } from '../core/leftWork'
import { pageName } from '../core/openPages'
import { inTimeSlices } from '../core/timeSlices'
import { objectUrlsIn } from './objectUrls'
import { areEqual, valuesIn } from './snapshots'

/*
 * The pages of open lessons are stored one by one, and again only when they have changed: a book with thousands of spoken words is
 * too large for one record, and copying it whole would stop the browser for seconds.
 */

type FilePage = FileLesson['itemvs'][number]
/** Older copies have a list as their key. */
type PageKey = string | (string | number)[]
interface StoredPage {
  key: PageKey
  values: readonly unknown[]
  /** the object URLs of its media */
  urls: readonly string[]
}
const storedPages = new Map<string, StoredPage>()

/** Stores those pages that have changed. Returns where each of them is. */
export async function storePages(owner: number, { ID, itemvs }: FileLesson): Promise<StoredPage[]> {
  const pages: StoredPage[] = []
  for await (const page of inTimeSlices(itemvs)) {
    const key = [pageName, ID, page.ID].join()
    const values = valuesIn(page)
    let stored = storedPages.get(key)
    if (!stored || !areEqual(stored.values, values)) {
      await putLeft({ id: key, kind: 'lessonPage', owner, content: page })
      stored = { key, values, urls: [...objectUrlsIn(page)].map(({ url }) => url) }
      storedPages.set(key, stored)
    }
    pages.push(stored)
  }
  return pages
}

export async function getPages(keys: readonly PageKey[]): Promise<FilePage[]> {
  const pages: FilePage[] = []
  for (const key of keys) pages.push(...[(await getLeft<FilePage>(key)) ?? []].flat())
  return pages
}

export async function deletePages(keys: readonly PageKey[] = [...storedPages.values()].map(({ key }) => key)) {
  for (const key of keys) await deleteLeft(key)
  for (const key of keys) storedPages.delete(String(key))
}

/** Leaves the stored pages to whoever opens their lessons next. */
export const leavePages = () => storedPages.clear()
