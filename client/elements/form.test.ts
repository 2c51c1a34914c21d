import { expect, test } from 'vitest'
import { pageTypes } from '../../records/item'
import { answerKinds, displays, type Item0, item0, item0ReplyFields, uses } from '../../records/item0'
import { lessonTypes } from '../../records/lesson'
import { formForLines, formForNew, insertBody, toForm, updateBody } from './form'
import { elementContext } from './context'

const element = (fields: Partial<Item0>): Item0 => ({ ...item0, ...item0ReplyFields, Pid: 7, ...fields })
const contextFor = (Type: number, page: number = pageTypes.free) =>
  elementContext({ Type, Txtpic0: displays.text }, { Type: page })
const initial = { Lid: 3, Pid: 7, Seq: 25 }

test('an edited element is saved with all that it had', () => {
  const stored = element({
    ID: 9,
    Lid: 3,
    Title: '春',
    Piclink: 5,
    Txtlink: 2,
    Static: uses.static,
    Mid: '15,4',
    Indent: 2,
    Picblur: -5,
  })
  const form = toForm({ ...stored, Link: ' 3 ', Audioids: '[{"ID":4,"Title":"a","T1":"1","T2":"2"}]' })
  expect(updateBody(form)).toMatchObject({ id: 9, title: '春', piclink: 5, txtlink: 2, mid: '15,4', link: '3' })
  expect(updateBody(form)).toMatchObject({ indent: 2, picblur: -5, audioids: '[{"ID":4,"Title":"a","T1":"1","T2":"2"}]' })
  expect(updateBody({ ...form, Static: uses.dynamic }).mid).toBe('')
  expect(toForm(element({ Audioids: '{' })).audios).toEqual([])
  for (const key of ['cid', 'cdate', 'picid', 'picfilename', 'pointspeed']) expect(updateBody(form)).not.toHaveProperty(key)
})

test.each([
  { Star: 3, Medal: 5, shows: [1, 2, 1, 5] },
  { Star: -4, Medal: -3, shows: [0, 3, 0, 3] },
  { Star: 0, Medal: 0, shows: [0, -1, 0, 0] },
])('star $Star and medal $Medal open as $shows and are saved unchanged', ({ Star, Medal, shows }) => {
  const form = toForm(element({ Star, Medal }))
  expect([form.Star0, form.delayStar, form.Medal0, form.Medal]).toEqual(shows)
  expect(updateBody(form)).toMatchObject({ star: Star, medal: Medal })
  const emptied = { ...form, delayStar: '', Medal: '' as never }
  expect(updateBody(emptied)).toMatchObject(Star > 0 ? { star: 1, medal: 1 } : { star: -1, medal: -1 })
})

test('a dynamic element knows all that it makes appear', () => {
  const statics = ['15', '12,15', '151'].map((Mid, i) => element({ ID: i + 1, Mid }))
  expect(toForm(element({ ID: 15, Static: uses.dynamic }), statics).Did).toEqual([1, 2])
})

test('a new element is like the one before it, without its texts, links and media', () => {
  const context = contextFor(lessonTypes.combined)
  const settings = { Static: uses.star, Star: -4, Correct: answerKinds.wrong, Fsize0: 8, Left0: 12 }
  const before = element({ ID: 9, Title: '春', Link: '3', Mid: '4', Auid: 4, Picfilename: 'a.png', ...settings })
  const form = formForNew(context, initial, toForm(before))
  expect(form).toMatchObject({ ID0: 0, Title: '', Link: '', Mid: [], Picfilename: '', Star0: 0, delayStar: 3, ...initial })
  expect(insertBody(form)).toMatchObject({ id: null, lid: 3, pid: 7, seq: 25, static: uses.star, star: -4, fsize0: 8, left0: 12 })
  expect(insertBody(form)).not.toHaveProperty('auid')
})

test('after a photo, or on another page, a new element takes over the look, but neither place nor role', () => {
  const photo = { Title: '背景图片', Static: uses.static, Txtpic: displays.picture, Correct: answerKinds.wrong }
  const answer = { Pid: 6, Static: uses.dynamic, Txtpic: displays.picture, Correct: answerKinds.right }
  for (const before of [photo, answer]) {
    const form = formForNew(contextFor(lessonTypes.combined), initial, toForm(element({ ...before, Width0: 100, Fsize0: 8 })))
    const first = { Txtpic: displays.text, Correct: answerKinds.readAloud, Width0: 20 }
    expect(form).toMatchObject({ ...first, Static: before.Static, Fsize0: 8 })
  }
})

test('lines of text are read aloud or only seen, and never pictures', () => {
  const before = element({ Static: uses.static, Txtpic: displays.both, Correct: answerKinds.wrong, Fsize0: 8 })
  const expected = { Txtpic: displays.text, Correct: answerKinds.readAloud, Fsize0: 8 }
  const linesOn = (page: number, isRead: boolean, after = before) =>
    formForLines(contextFor(lessonTypes.combined, page), initial, after, isRead)
  for (const page of [pageTypes.reading, pageTypes.free]) {
    expect(linesOn(page, true)).toMatchObject({ ...expected, Static: uses.dynamic })
    expect(linesOn(page, false)).toMatchObject({ Txtpic: displays.text, Fsize0: 8, Static: uses.static })
  }
  const answer = element({ Static: uses.dynamic, Correct: answerKinds.right })
  expect(linesOn(pageTypes.free, true, answer)).toMatchObject({ Static: uses.dynamic, Correct: answerKinds.right })
})

test.each([
  { type: lessonTypes.steps, expected: { Static: uses.dynamic, Correct: answerKinds.right } },
  { type: lessonTypes.sorting, expected: { Static: uses.dynamic, Correct: answerKinds.right } },
  { type: lessonTypes.relations, expected: { Static: uses.dynamic } },
  { type: lessonTypes.combined, page: pageTypes.choice, expected: { Static: uses.dynamic } },
  { type: lessonTypes.combined, page: pageTypes.reading, expected: { Static: uses.static, Correct: answerKinds.readAloud } },
])('in lessons of type $type a first element is what is answered there', ({ type, page, expected }) => {
  expect(formForNew(contextFor(type, page), initial)).toMatchObject(expected)
})
