import { expect, test } from 'vitest'
import { type Item0, item0, item0ReplyFields } from '../../records/item0'
import { beginAnew, insertBodyAfter, insertBody, newForm, toForm, updateBody } from './form'
import { elementContext } from './context'

const element = (fields: Partial<Item0>): Item0 => ({ ...item0, ...item0ReplyFields, ...fields })
const place = (Type: number, page = 3) => elementContext({ Type, Txtpic0: 0 }, { Type: page })
const given = { Lid: 3, Pid: 7, Seq: 25 }

test('an edited element is saved with all that it had', () => {
  const stored = element({ ID: 9, Lid: 3, Title: '春', Piclink: 5, Txtlink: 2, Static: 1, Mid: '15,4', Indent: 2, Picblur: -5 })
  const form = toForm({ ...stored, Link: ' 3 ', Audioids: '[{"ID":4,"Title":"a","T1":"1","T2":"2"}]' })
  expect(updateBody(form)).toMatchObject({ id: 9, title: '春', autxt: '春', piclink: 5, txtlink: 2, mid: '15,4', link: '3' })
  expect(updateBody(form)).toMatchObject({ indent: 2, picblur: -5, audioids: '[{"ID":4,"Title":"a","T1":"1","T2":"2"}]' })
  expect(updateBody({ ...form, Static: 0 }).mid).toBe('')
  const renamed = (Autxt: string) => updateBody({ ...toForm({ ...stored, Autxt }), Title: '夏' }).autxt
  expect(['', '春', '春天'].map(renamed)).toEqual(['夏', '夏', '春天'])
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
  expect(toForm(element({ ID: 15, Static: 0 }), statics).Did).toEqual([1, 2])
})

test('a new element is like the one before it, beside it, without its media, and no further star', () => {
  const before = element({ ID: 9, Title: '春', Link: '3', Static: 2, Fsize0: 8, Top0: 20, Auid: 4, Picfilename: 'a.png' })
  const form = toForm(before)
  beginAnew(form, place(2), 100, given)
  expect(form).toMatchObject({ ID0: 0, Title: '', Link: '', Static: 1, Fsize0: 8, Top0: 30, Picfilename: '', ...given })
  expect(insertBody(form)).toMatchObject({ id: null, lid: 3, pid: 7, seq: 25, fsize0: 8 })
  expect(insertBody(form)).not.toHaveProperty('auid')
  const [low, cover] = [toForm({ ...before, Top0: 80 }), toForm({ ...before, Title: '背景图片', Width0: 100 })]
  for (const each of [low, cover]) beginAnew(each, place(2), 100, given)
  expect([low.Top0, cover.Top0, cover.Width0]).toEqual([70, 20, 20])
  expect(insertBodyAfter({ ...before, Seq: 20, Txtpic: 2 }, place(2), 100, { ID: 7, Lid: 3 })).toMatchObject({
    ...insertBody(form),
    txtpic: 0,
  })
})

test.each([
  { type: 1, is: { Static: 0, Correct: 1 } },
  { type: 4, is: { Static: 0, Correct: 1 } },
  { type: 5, is: { Static: 0 } },
  { type: 2, page: 1, is: { Static: 0 } },
  { type: 2, page: 2, is: { Static: 1, Correct: 2 } },
])('in lessons of type $type a first element is what is answered there', ({ type, page, is }) => {
  const form = newForm()
  beginAnew(form, place(type, page), 100, given)
  expect(form).toMatchObject(is)
})
