import type { LocationQueryRaw } from 'vue-router'
import { isReadingPage, type Item } from '../../records/item'
import { type Lesson, lessonTypes } from '../../records/lesson'

/** A screen that the item list links to, with the query that it needs besides the list's own. */
interface Destination {
  path: string
  query: LocationQueryRaw
}

const lessonQuery = ({ Type, Txtpic, Txtpic0 }: Lesson) => ({ lessontype: Type, txtpic: Txtpic, txtpic0: Txtpic0 })

/** Returns the route to the answers of a question, or the elements of a page. */
export const toElements = (lesson: Lesson, { ID, Title, Type, Bgheight, Bgfixed }: Item): Destination => ({
  path: '/itemmgmt0',
  query: {
    ...lessonQuery(lesson),
    ltitle: lesson.Title,
    pid: ID,
    ptitle: Title,
    type: Type,
    bgheight: Bgheight,
    bgfixed: Bgfixed,
  },
})

/** Returns the route to the page designer, for one page or the lesson's first. */
export const toDesigner = (lesson: Lesson, item?: Pick<Item, 'Title' | 'Type'> & { ID0: number }): Destination => ({
  path: '/itemdesign',
  query: { ...lessonQuery(lesson), from0: 'itemmgmt', itemid: item?.ID0, itemtitle: item?.Title, type: item?.Type },
})

/** Returns what an item's children are called. A fill-in question has none. */
export function elementsLabel(lessonType: number, { Type }: Item) {
  if (lessonType === lessonTypes.fillIn) return ''
  return lessonType === lessonTypes.combined && isReadingPage(Type) ? '题目' : '答案'
}
