import { type Lesson, lesson, lessonReplyFields } from '../../records/lesson'
import { fieldsOf, pick, toBody } from '../../records/record'
import { templateFields } from '../../records/template'

/** A lesson as its dialogs edit it: the age range is one pair, and a new lesson has no ID. */
export type LessonForm = Omit<Lesson, 'ID'> & { ID: number | string | null; Age: [number, number] }

const blank = { ...lesson, ...lessonReplyFields }

/** Returns a copy to edit. What a loaded lesson holds besides its fields, such as its pages, is left out. */
export function toForm(row: Lesson): LessonForm {
  const copy = pick(row, fieldsOf(blank))
  return { ...copy, Age: [row.Agefrom, row.Ageto] }
}

const soundFields = ['Auidc', 'Auidf', 'Auidp', 'Aufilenamec', 'Aufilenamef', 'Aufilenamep'] as const
/** These fields are reset for each new lesson. The others keep the values of the lesson edited before. */
const resetFields = ['Title', 'Content', 'Quo', 'Col1', 'Col2', ...soundFields] as const
export const newForm = (): LessonForm => ({ ...toForm(blank), ID: null })
export const resetForNewLesson = (form: LessonForm, initial: Partial<LessonForm>) =>
  Object.assign(form, pick(blank, resetFields), { ID: null }, initial)

/** The server writes these, or a dialog of their own does. */
const unsentFields: string[] = ['Cid', 'Cdate', 'Valid', 'Voiceids', 'Picid0', 'Picid1']
const sentFields = fieldsOf(lesson).filter((field) => !unsentFields.includes(field))

/** These fields stay as they are when many lessons are edited at once. */
const individualFields: string[] = ['ID', 'Title', 'Classify', 'Seq', 'Content', 'Type']
const sharedFields = sentFields.filter((field) => !individualFields.includes(field))

const styles = new Set([...templateFields.lessonTexts, ...templateFields.lessonPictures])
const styleFields = ['Txtpic', 'Txtpic0', 'Txtpic6', 'Orient', 'Col1', 'Col2', ...styles] as const

const withAges = (form: LessonForm) => ({ ...form, Agefrom: form.Age[0], Ageto: form.Age[1] })

/** Returns the request body that creates or saves a whole lesson. */
export const lessonBody = (form: LessonForm) => toBody(withAges(form), sentFields)
/** Returns the request body that gives one of many lessons the form's settings, and its type only if that was changed. */
export const sharedBody = (form: LessonForm, id: number, isTypeChanged = false) => ({
  ...toBody(withAges(form), isTypeChanged ? [...sharedFields, 'Type'] : sharedFields),
  id,
})
/** Returns the request body that saves only the styles. */
export const styleBody = (form: LessonForm) => toBody(form, ['ID', ...styleFields])
