import { expect, test } from 'vitest'
import { type Lesson, lesson, lessonReplyFields } from '../../records/lesson'
import { batchBody, changedBody, lessonBody, newForm, resetForNewLesson, styleBody, toForm } from './form'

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

test('a new lesson takes over the style of the one shown before, and neither its price nor its protection', () => {
  const fresh = { Price: 9, Feeid: 3, Ownerid: 5, Protect: 1, Auidc: 5, Aufilenamec: '/5.mp3', Quo: 1 }
  const style = { Hidenav: 1, Orient: 1, Ffamily: 'Kai' }
  const form = Object.assign(newForm(), toForm({ ...stored, ...style, ...fresh, itemvs: [] }))
  expect(form).not.toHaveProperty('itemvs')
  resetForNewLesson(form, { Classify: 4, Seq: 25 })
  const { Type, Fsize1, Agefrom, Ageto } = stored
  expect(form).toEqual({ ...newForm(), ...style, Classify: 4, Seq: 25, Type, Fsize1, Agefrom, Ageto, Age: [Agefrom, Ageto] })
})

test('a save carries only what was changed, and the age range as a whole', () => {
  const opened = toForm(stored)
  expect(changedBody({ ...opened }, opened)).toEqual({})
  expect(changedBody({ ...opened, Title: '秋', Age: [2, 9] }, opened)).toEqual({ title: '秋', agefrom: 2, ageto: 9 })
  expect(lessonBody(opened)).toMatchObject({ title: '春', classify: 3, seq: 20 })
  for (const key of ['valid', 'cdate', 'picid0']) expect(lessonBody(opened)).not.toHaveProperty(key)
  expect(styleBody(opened)).not.toHaveProperty('title')
})

test('many lessons take over the look of the first, and its type and price only where these were changed', () => {
  const opened = toForm({ ...stored, Feeid: 3, Price: 50 })
  const body = batchBody({ ...opened, Price: 60 }, opened)
  expect(body).toMatchObject({ fsize1: 33, col1: 2, agefrom: 2, ageto: 6, price: 60 })
  for (const key of ['id', 'title', 'classify', 'seq', 'content', 'type', 'feeid', 'ownerid'])
    expect(body).not.toHaveProperty(key)
})
