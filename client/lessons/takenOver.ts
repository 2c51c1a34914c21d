import type { Lesson } from '../../records/lesson'
import { pick, toBody } from '../../records/record'
import { changedFields } from '../kit/changes'
import { fieldsShownOf, type FormMode } from './fields'
import { type LessonForm, newForm, sentFields, withAges } from './form'

// What a new lesson takes over from the one shown before, and many lessons from the first of them.

/** The fields that are edited in the row of another. */
const rowsOfOthers: { [F in keyof Lesson]?: string } = {
  Agefrom: 'Age',
  Ageto: 'Age',
  Pagesizeh: 'Pagesizew',
  Ownerid: 'Ownername',
}
/** Returns the fields that the dialog shows of all these lessons. What it doesn't show goes to no other lesson. */
function fieldsInView(mode: FormMode, ...lessons: readonly LessonForm[]) {
  const shown: string[] = fieldsShownOf(mode, ...lessons)
  return sentFields.filter((field) => shown.includes(rowsOfOthers[field] ?? field))
}

/** A new lesson takes over the type and style that were shown of the one before. These fields start anew. */
const freshFields = [
  ...(['ID', 'Title', 'Content', 'Cdate', 'Quo', 'Col1', 'Col2'] as const),
  ...(['Auidc', 'Auidf', 'Auidp', 'Aufilenamec', 'Aufilenamef', 'Aufilenamep'] as const),
  ...(['Feeid', 'Price', 'Ownerid', 'Ownername', 'Protect'] as const),
]
export function resetForNewLesson(form: LessonForm, initial: Partial<LessonForm>) {
  const shown = fieldsInView({}, form)
  const hidden = sentFields.filter((field) => !shown.includes(field))
  Object.assign(form, pick(newForm(), [...freshFields, ...hidden]), initial)
}

/** Many lessons take these over from the first of them only where the administrator has changed them. A sound may be its own. */
const decidedFields: string[] = ['Type', 'Feeid', 'Price', 'Ownerid', 'Auidc', 'Auidf', 'Auidp']

/** Returns the request body that creates a lesson. */
export const lessonBody = (form: LessonForm) => toBody(withAges(form), ['Classify', ...fieldsInView({}, form)])
/**
 * Returns the request body that gives one of many lessons the settings in the form, which was opened with the first of them: what
 * was changed there, and what is shown of a lesson of its type too.
 */
export function batchBody(form: LessonForm, opened: LessonForm, { Type }: Pick<Lesson, 'Type'>) {
  const mode = { many: true }
  const changed = changedFields(form, opened, fieldsInView(mode, form))
  const common = fieldsInView(mode, form, { ...form, Type: changed.includes('Type') ? form.Type : Type })
  return toBody(withAges(form), [...common.filter((field) => !decidedFields.includes(field)), ...changed])
}
