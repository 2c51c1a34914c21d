import { type Item, isPlacedPage, pageTypes } from '../../records/item'
import { type Item0, uses } from '../../records/item0'
import { isPageLesson, type Lesson, lessonTypes } from '../../records/lesson'

/** What an element or answer can be and show, by the lesson and the page or question that it belongs to. */
export interface ElementContext {
  lessonType: number
  /** a page of a page lesson; anything else is a question */
  onPage: boolean
  /** a page whose elements all stand where they were put; the others show their dynamic elements as answers in a grid */
  placed: boolean
  /** a page that is read aloud: its elements have a second face while they are read */
  reading: boolean
  /** a free page: what is chosen there can be copied onto one another */
  free: boolean
  /** a page whose answers belong together */
  relation: boolean
  /** answers are right or wrong */
  judged: boolean
  /** 0 text, 1 picture, 2 both: what the answers of a question show */
  answers: number
  /** what it is called */
  word: '题目' | '答案'
}

export function elementContext({ Type, Txtpic0 }: Pick<Lesson, 'Type' | 'Txtpic0'>, page: Pick<Item, 'Type'>): ElementContext {
  const onPage = isPageLesson(Type)
  const placed = onPage && isPlacedPage(page.Type)
  return {
    lessonType: Type,
    onPage,
    placed,
    reading: onPage && page.Type === pageTypes.reading,
    free: onPage && page.Type === pageTypes.free,
    relation: onPage && page.Type === pageTypes.relation,
    judged: onPage
      ? page.Type === pageTypes.choice || page.Type === pageTypes.ordering
      : Type === lessonTypes.steps || Type === lessonTypes.sorting,
    answers: Txtpic0,
    word: placed ? '题目' : '答案',
  }
}

type Traits = Pick<Item0, 'Static' | 'Correct' | 'Txtpic'>

export const isPause = ({ Correct }: Pick<Item0, 'Correct'>) => Correct === 4 || Correct === 5

/** It stands at a place of its own, in place of being an answer in a grid. */
export const isPositioned = (place: ElementContext, { Static }: Traits) =>
  place.placed || (place.onPage && Static !== uses.dynamic)

/** It has a second face and box, which reading or a pause reveals. */
export const hasEffect = (place: ElementContext, element: Traits) =>
  place.placed && ((place.reading && element.Static === uses.dynamic) || isPause(element))

const content = (place: ElementContext, { Txtpic }: Traits) => (place.onPage ? Txtpic : place.answers)
export const showsText = (place: ElementContext, element: Traits) => element.Static !== uses.hand && content(place, element) !== 1
export const showsPicture = (place: ElementContext, element: Traits) =>
  element.Static !== uses.hand && content(place, element) > 0

/** The picture of its second face, or the one beneath a writing area. */
export const hasSecondPicture = (place: ElementContext, element: Traits) =>
  place.placed && (element.Static === uses.hand || (hasEffect(place, element) && showsPicture(place, element)))
