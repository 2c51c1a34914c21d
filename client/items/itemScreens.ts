import type { LocationQueryRaw, Router } from 'vue-router'
import { type Item, pageTypes } from '../../records/item'
import { type Lesson, lessonTypes } from '../../records/lesson'

/** A screen that the list of a lesson's items leads to, and what it wants to know beyond where the list stands. */
interface Way {
  path: string
  query: LocationQueryRaw
}

const ofLesson = ({ Type, Txtpic, Txtpic0 }: Lesson) => ({ lessontype: Type, txtpic: Txtpic, txtpic0: Txtpic0 })

/** The answers of a question, or the elements of a page. */
export const toElements = (lesson: Lesson, { ID, Title, Type, Bgheight, Bgfixed }: Item): Way => ({
  path: '/itemmgmt0',
  query: { ...ofLesson(lesson), ltitle: lesson.Title, pid: ID, ptitle: Title, type: Type, bgheight: Bgheight, bgfixed: Bgfixed },
})

/** The page designer, on one page or on the lesson's first. */
export const toDesigner = (lesson: Lesson, item?: Pick<Item, 'Title' | 'Type'> & { ID0: number }): Way => ({
  path: '/itemdesign',
  query: { ...ofLesson(lesson), from0: 'itemmgmt', itemid: item?.ID0, itemtitle: item?.Title, type: item?.Type },
})

export const exists = (router: Router, path: string) => router.getRoutes().some((route) => route.path === path)

/** What belongs to an item; a question to fill in holds nothing. */
export function elementWord(lessonType: number, { Type }: Item) {
  if (lessonType === lessonTypes.fillIn) return ''
  return lessonType === lessonTypes.combined && Type === pageTypes.reading ? '题目' : '答案'
}
