import { expect, test } from 'vitest'
import { type Lesson, lesson, lessonReplyFields } from '../../records/lesson'
import { changedBody, lessonBody, newForm, resetForNewLesson, styleBody, toForm, toSharedForm } from './form'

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

test('a new lesson takes over only what its dialog shows at once', () => {
  const looks = {
    Price: 9,
    Feeid: 3,
    Ownerid: 5,
    Protect: 1,
    Hidenav: 1,
    Orient: 1,
    Ffamily: 'Kai',
    Auidc: 5,
    Aufilenamec: '/5.mp3',
  }
  const form = Object.assign(newForm(), toForm({ ...stored, ...looks, itemvs: [] }))
  expect(form).not.toHaveProperty('itemvs')
  resetForNewLesson(form, { Classify: 4, Seq: 25 })
  expect(form).toEqual({ ...newForm(), Classify: 4, Seq: 25, Type: stored.Type, Age: [stored.Agefrom, stored.Ageto] })
})

test('a save carries only what was changed, and the age range as a whole', () => {
  const opened = toForm(stored)
  expect(changedBody({ ...opened }, opened, false)).toEqual({})
  expect(changedBody({ ...opened, Title: '秋', Age: [2, 9] }, opened, false)).toEqual({ title: '秋', agefrom: 2, ageto: 9 })
  expect(lessonBody(opened)).toMatchObject({ title: '春', classify: 3, seq: 20 })
  for (const key of ['valid', 'cdate', 'picid0']) expect(lessonBody(opened)).not.toHaveProperty(key)
  expect(styleBody(opened)).not.toHaveProperty('title')
})

test('of many lessons only the settings that were changed are written, also where one lesson had the value before', () => {
  const premium = { ...stored, Feeid: 3, Price: 50, Orient: 1, Agefrom: 4, Ageto: 12 }
  const opened = toSharedForm([stored, premium])
  expect(opened).toMatchObject({ Feeid: null, Price: null, Orient: null, Type: stored.Type, Fsize1: 33, Age: null })
  expect(changedBody({ ...opened }, opened, true)).toEqual({})
  expect(changedBody({ ...opened, Orient: 1 }, opened, true)).toEqual({ orient: 1 })
  expect(changedBody({ ...opened, Title: '秋', Age: [2, 12] }, opened, true)).toEqual({ agefrom: 2, ageto: 12 })
})
