import { type Lesson, lesson, lessonReplyFields } from '../../records/lesson'
import { fieldsOf, pick, toBody } from '../../records/record'
import { templateFields } from '../../records/template'
import { changedFields, sharedValues } from '../kit/changes'

/** A lesson as its dialogs edit it: the age range is one pair, and a new lesson has no ID. */
export type LessonForm = Omit<Lesson, 'ID'> & { ID: number | string | null; Age: [number, number] }

const blank = { ...lesson, ...lessonReplyFields }

/** Returns a copy to edit. What a loaded lesson holds besides its fields, such as its pages, is left out. */
export function toForm(row: Lesson): LessonForm {
  const copy = pick(row, fieldsOf(blank))
  return { ...copy, Age: [row.Agefrom, row.Ageto] }
}

export const newForm = (): LessonForm => ({ ...toForm(blank), ID: null })
/** What a new lesson takes over from the one edited before. The dialog shows all of it at once. */
const keptFields = ['Type', 'Txtpic', 'Txtpic0', 'Txtpic6', 'Age'] as const
export const resetForNewLesson = (form: LessonForm, initial: Partial<LessonForm>) =>
  Object.assign(form, newForm(), pick(form, keptFields), initial)

/** Returns the settings that the lessons have in common. The others are null. */
export const toSharedForm = (lessons: readonly Lesson[]): LessonForm => sharedValues(lessons.map(toForm))

/** The server writes these, or a dialog of their own does. */
const unsentFields: string[] = ['Cid', 'Cdate', 'Valid', 'Voiceids', 'Picid0', 'Picid1']
const sentFields = fieldsOf(lesson).filter((field) => !unsentFields.includes(field))

/** These fields stay as they are when many lessons are edited at once. */
const individualFields: string[] = ['ID', 'Title', 'Classify', 'Seq', 'Content']
const sharedFields = sentFields.filter((field) => !individualFields.includes(field))

const styles = new Set([...templateFields.lessonTexts, ...templateFields.lessonPictures])
const styleFields = ['Txtpic', 'Txtpic0', 'Txtpic6', 'Orient', 'Col1', 'Col2', ...styles] as const

const withAges = (form: LessonForm) => ({ ...form, Agefrom: form.Age?.[0], Ageto: form.Age?.[1] })

/** Returns the request body that creates a lesson. */
export const lessonBody = (form: LessonForm) => toBody(withAges(form), sentFields)
/**
 * Returns the request body that saves what was changed since the form was opened. An age range is sent as a whole: halves of two
 * ranges could end before they begin.
 */
export function changedBody(form: LessonForm, opened: LessonForm, toMany: boolean) {
  const changed = changedFields(form, opened, ['Age', ...(toMany ? sharedFields : sentFields)])
  return toBody(
    withAges(form),
    changed.flatMap((field) => (field === 'Age' ? (['Agefrom', 'Ageto'] as const) : field)),
  )
}
/** Returns the request body that saves only the styles. */
export const styleBody = (form: LessonForm) => toBody(form, styleFields)
