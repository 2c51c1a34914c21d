import { type Lesson, lesson, lessonReplyFields } from '../../records/lesson'
import { fieldsOf, pick, toBody } from '../../records/record'
import { templateFields } from '../../records/template'
import { changedFields } from '../kit/changes'

/** A lesson as its dialogs edit it: the age range is one pair, and a new lesson has no ID. */
export type LessonForm = Omit<Lesson, 'ID'> & { ID: number | string | null; Age: [number, number] }

const blank = { ...lesson, ...lessonReplyFields }

/** Returns a copy to edit. What a loaded lesson holds besides its fields, such as its pages, is left out. */
export function toForm(row: Lesson): LessonForm {
  const copy = pick(row, fieldsOf(blank))
  return { ...copy, Age: [row.Agefrom, row.Ageto] }
}

export const newForm = (): LessonForm => ({ ...toForm(blank), ID: null })

/** The server writes these, or a dialog of their own does. */
const unsentFields: string[] = ['Cid', 'Cdate', 'Valid', 'Voiceids', 'Picid0', 'Picid1']
export const sentFields = fieldsOf(lesson).filter((field) => !unsentFields.includes(field))

const styles = new Set([...templateFields.lessonTexts, ...templateFields.lessonPictures])
const styleFields = ['Txtpic', 'Txtpic0', 'Txtpic6', 'Orient', 'Col1', 'Col2', ...styles] as const

export const withAges = (form: LessonForm) => ({ ...form, Agefrom: form.Age[0], Ageto: form.Age[1] })

/**
 * Returns the request body that saves what was changed since the form was opened. An age range is sent as a whole: halves of two
 * ranges could end before they begin.
 */
export function changedBody(form: LessonForm, opened: LessonForm) {
  const changed = changedFields(form, opened, ['Age', ...sentFields])
  return toBody(
    withAges(form),
    changed.flatMap((field) => (field === 'Age' ? (['Agefrom', 'Ageto'] as const) : field)),
  )
}
/** Returns the request body that saves only the styles. */
export const styleBody = (form: LessonForm) => toBody(form, styleFields)
