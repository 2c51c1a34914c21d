import { expect, test, vi } from 'vitest'
import { type Lesson, lesson, lessonReplyFields, lessonTypes } from '../../records/lesson'
import { type LessonForm, newForm, toForm } from './form'

vi.mock('../core/common', () => ({ isAdministrator: () => true }))
const { batchBody, lessonBody, resetForNewLesson } = await import('./takenOver')

const stored: Lesson = {
  ...lesson,
  ...lessonReplyFields,
  ID: 7,
  Title: '春',
  Classify: 3,
  Seq: 20,
  Type: lessonTypes.steps,
  Col1: 2,
  Fsize1: 33,
  Ageto: 6,
}

test('a new lesson takes over the style shown of the one before, and neither its price nor its protection', () => {
  const fresh = { Price: 9, Feeid: 3, Ownerid: 5, Protect: 1, Auidc: 5, Aufilenamec: '/5.mp3', Quo: 1 }
  const style = { Orient: 1, Ffamily: 'Kai' }
  // The dialog of an exercise doesn't show these.
  const hidden = { Hidenav: 1, Pagesizew: 90, Pagesizeh: 50 }
  const form = Object.assign(newForm(), toForm({ ...stored, ...style, ...hidden, ...fresh, itemvs: [] }))
  expect(form).not.toHaveProperty('itemvs')
  resetForNewLesson(form, { Classify: 4, Seq: 25 })
  const { Type, Fsize1, Agefrom, Ageto } = stored
  expect(form).toEqual({ ...newForm(), ...style, Classify: 4, Seq: 25, Type, Fsize1, Agefrom, Ageto, Age: [Agefrom, Ageto] })

  const body = lessonBody({ ...form, Hidenav: 1 })
  expect(body).toMatchObject({ classify: 4, seq: 25, orient: 1, fsize1: 33, agefrom: 2, ageto: 6 })
  for (const key of ['valid', 'cdate', 'picid0', 'hidenav']) expect(body).not.toHaveProperty(key)
})

test('many lessons take over what is shown of the first and of their own type, and its price only where it was changed', () => {
  const opened = toForm({ ...stored, Type: lessonTypes.combined, Feeid: 3, Price: 50, Fcolor0: '#123456', Pagesizeh: 90 })
  const bodyFor = (Type: number, changes: Partial<LessonForm> = {}) => batchBody({ ...opened, ...changes }, opened, { Type })
  const look = { fcolor0: '#123456', agefrom: 2, ageto: 6 }
  expect(bodyFor(lessonTypes.pages)).toMatchObject({ ...look, protect: 0, col2: 4, pagesizeh: 90 })

  const body = bodyFor(lessonTypes.steps, { Protect: 1 })
  expect(body).toMatchObject({ ...look, protect: 1 })
  const own = ['id', 'title', 'classify', 'seq', 'content', 'type', 'feeid', 'price', 'ownerid']
  for (const key of [...own, 'txtpic', 'txtpic0', 'quo', 'col1', 'col2', 'fsize1', 'hidenav', 'pagesizeh'])
    expect(body).not.toHaveProperty(key)

  const changes = { Price: 60, Col2: 5, Type: lessonTypes.pages }
  expect(bodyFor(lessonTypes.steps, changes)).toMatchObject({ price: 60, col2: 5, type: lessonTypes.pages, pagesizeh: 90 })
})
