import { expect, test } from 'vitest'
import { type Lesson, lesson, lessonReplyFields } from '../../records/lesson'
import { changedBody, styleBody, toForm } from './form'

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

test('a save carries only what was changed, and the age range as a whole', () => {
  const opened = toForm(stored)
  expect(changedBody({ ...opened }, opened)).toEqual({})
  expect(changedBody({ ...opened, Title: '秋', Age: [2, 9] }, opened)).toEqual({ title: '秋', agefrom: 2, ageto: 9 })
  expect(styleBody(opened)).not.toHaveProperty('title')
})
