import { type Lesson, lesson, lessonReplyFields } from '../../records/lesson'
import { fieldsOf, toBody } from '../../records/record'
import { templateFields } from '../../records/template'

/** A lesson as its dialogs edit it: the lowest and highest age as one pair, and no ID before it is made. */
export type LessonForm = Omit<Lesson, 'ID'> & { ID: number | string | null; Age: [number, number] }

const blank = { ...lesson, ...lessonReplyFields }

/** The edit copy. What a lesson on screen holds besides, such as its pages, stays out of the form. */
export function toForm(row: Lesson): LessonForm {
  const copy = Object.fromEntries(fieldsOf(blank).map((field) => [field, row[field]])) as unknown as Lesson
  return { ...copy, Age: [row.Agefrom, row.Ageto] }
}

/** What every new lesson begins with. In all else it is like the lesson last edited here, and the first like this one. */
const anew = ['Title', 'Content', 'Quo', 'Col1', 'Col2', 'Auidc', 'Auidf', 'Auidp'] as const
export const newForm = (): LessonForm => ({ ...toForm(blank), ID: null })
export const beginAnew = (form: LessonForm, given: Partial<LessonForm>) =>
  Object.assign(form, Object.fromEntries(anew.map((field) => [field, blank[field]])), { ID: null }, given)

/** The server writes these, or a dialog of their own does. */
const notSent: string[] = ['Cid', 'Cdate', 'Valid', 'Voiceids', 'Picid0', 'Picid1']
const sent = fieldsOf(lesson).filter((field) => !notSent.includes(field))

/** What each lesson keeps for itself when many are edited at once. */
const each: string[] = ['ID', 'Title', 'Classify', 'Seq', 'Content']
const shared = sent.filter((field) => !each.includes(field))

const styles = new Set([...templateFields.lessonTexts, ...templateFields.lessonPictures])
const styled = ['Txtpic', 'Txtpic0', 'Txtpic6', 'Orient', 'Col1', 'Col2', ...styles] as const

const withAges = (form: LessonForm) => ({ ...form, Agefrom: form.Age[0], Ageto: form.Age[1] })

/** Makes or saves a whole lesson. */
export const lessonBody = (form: LessonForm) => toBody(withAges(form), sent)
/** Gives one of many lessons the settings of the form. */
export const sharedBody = (form: LessonForm, id: number) => ({ ...toBody(withAges(form), shared), id })
/** Only how the lesson looks. */
export const styleBody = (form: LessonForm) => toBody(form, ['ID', ...styled])
