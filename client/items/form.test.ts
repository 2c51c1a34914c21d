/*
 * Follows an item from its stored record through the form to the request body, for updating,
 * creating and batch styling. The stored record is spread from the blank one, so fields added
 * there take part by themselves. Bodies have lower-case keys, while forms keep the record's names.
 */
import { expect, test } from 'vitest'
import { type Item, item, itemReplyFields, pageTypes } from '../../records/item'
import { lessonTypes } from '../../records/lesson'
import { styleLabels, stylesBody } from './batchStyles'
import { resetForNew, insertBody, newForm, toForm, updateBody } from './form'

const stored: Item = {
  ...item,
  ...itemReplyFields,
  ID: 7,
  Lid: 3,
  Seq: 20,
  Title: '春天',
  Autxt: '春天',
  Type: pageTypes.reading,
  Indent: 2,
  Lheight: 1.8,
  Auid: 5,
}
/**
 * The extra itemvs shows that toForm copies known fields alone. newForm comes first because toForm
 * does not return createitem0.
 */
const edited = () => Object.assign(newForm(), toForm({ ...stored, itemvs: [] }))

test('an edited page is saved with all that it had', () => {
  const form = edited()
  expect(form).not.toHaveProperty('itemvs')
  form.Title = '夏天'
  expect(updateBody(form)).toMatchObject({
    id: 7,
    title: '夏天',
    type: pageTypes.reading,
    indent: 2,
    lheight: 1.8,
    auid: 5,
  })
  // The first four are excluded by name; picfilename is missing because the body's fields are
  // drawn from item, without the reply fields.
  for (const key of ['cid', 'cdate', 'pointspeed', 'picid', 'picfilename']) expect(updateBody(form)).not.toHaveProperty(key)
})

test('a page is saved with a height that suits it, and trying another kind of page leaves it', () => {
  // Loads a page with the stored height, switches Bgfixed through the tried values in turn, then
  // reads the height that would be saved.
  const saved = (was: [fixed: number, height: number], ...tried: number[]) => {
    const form = Object.assign(newForm(), toForm({ ...stored, Bgfixed: was[0], Bgheight: was[1] }))
    for (const fixed of tried) form.Bgfixed = fixed
    return updateBody(form).bgheight
  }
  // Scrolling pages are held to 50 to 500 and fixed ones to 100 to 500, so 80 stays or becomes
  // 100.
  expect([saved([0, 80]), saved([1, 80]), saved([0, 20]), saved([1, 900])]).toEqual([80, 100, 50, 500])
  // Each kind keeps its own height, so going there and back restores 300. The 141 is the blank
  // item's height, used where no picture size is known.
  expect([saved([0, 300], 1), saved([0, 300], 1, 0), saved([1, 300], 0), saved([1, 300], 0, 1)]).toEqual([100, 300, 141, 300])
})

test('a new page takes over the style of the one shown before, and neither its words nor its pictures', () => {
  const style = { Ano: 1, Txtbwidth: 3, Bgheight: 60, Fsize3: 40, Indent: 2, Lheight: 1.8 }
  const form = Object.assign(edited(), style, { Staytime: 9, Picfilename: '/1.png' })
  resetForNew(form, { Lid: 3, Seq: 25 })
  // Comparing the whole form catches a field that should have been reset, such as Staytime 9.
  expect(form).toEqual({ ...newForm(), ...style, Lid: 3, Seq: 25, Type: pageTypes.reading })
  for (const key of ['auid', 'autxt', 'ucolor']) expect(insertBody(form)).not.toHaveProperty(key)
})

test('many pages take the styles chosen, as the form has them', () => {
  const form = { ...edited(), Bgcolor: '', Staytime: 4 }
  // The emptied colour is sent too, so a batch can clear a style.
  expect(stylesBody(form, ['Bgcolor', 'Staytime'])).toEqual({ lid: 3, pid: 0, bgcolor: '', staytime: 4 })
  expect(
    [lessonTypes.combined, lessonTypes.pages, lessonTypes.steps, lessonTypes.sorting].map(
      (type) => Object.keys(styleLabels(type)).length,
    ),
  ).toEqual([8, 8, 21, 21])
})
