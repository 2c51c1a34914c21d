import { expect, test } from 'vitest'
import { type Lesson, lesson, lessonReplyFields } from '../../records/lesson'
import { resetForNewLesson, lessonBody, newForm, sharedBody, styleBody, toForm } from './form'

const stored: Lesson = {
  ...lesson,
  ...lessonReplyFields,
  ID: 7,
  Title: '春',
  Classify: 3,
  Seq: 20,
  Type: 1,
  Col1: 2,
  Fsize1: 33,
  Ageto: 6,
}

test('a new lesson takes over the style of the one edited before, and nothing else of it', () => {
  const form = Object.assign(newForm(), toForm({ ...stored, Auidc: 5, Aufilenamec: '/media/5.mp3', itemvs: [] }))
  expect(form).not.toHaveProperty('itemvs')
  resetForNewLesson(form, { Classify: 4, Seq: 25 })
  expect(lessonBody(form)).toMatchObject({
    id: null,
    title: '',
    classify: 4,
    seq: 25,
    type: 1,
    col1: 4,
    auidc: 0,
    fsize1: 33,
    ageto: 6,
  })
  expect(form.Aufilenamec).toBe('')
})

test('each write carries what it is about, and nothing that the server keeps', () => {
  const form = toForm(stored)
  const [whole, many, style] = [lessonBody(form), sharedBody(form, 9), styleBody(form)].map((body) => Object.keys(body))
  const edited = [whole, many, style].map((keys) =>
    ['valid', 'cdate', 'picid0', 'title', 'classify', 'seq', 'content', 'price', 'col1'].filter((key) => keys!.includes(key)),
  )
  expect(edited).toEqual([['title', 'classify', 'seq', 'content', 'price', 'col1'], ['price', 'col1'], ['col1']])
  expect(sharedBody(form, 9).id).toBe(9)
  expect([many!.includes('type'), 'type' in sharedBody(form, 9, true)]).toEqual([false, true])
})
