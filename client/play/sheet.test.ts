import { expect, test } from 'vitest'
import { item, itemReplyFields } from '../../records/item'
import { placeOf, scrollArea, sheetOf, sheetTransform } from './sheet'

const laptop = { width: 1280, height: 670, width0: 1280, scrollWidth: 21 }
const tablet = { width: 800, height: 1130, width0: 800, scrollWidth: 21 }
const phone = { width: 844, height: 340, width0: 844, scrollWidth: 21 }
const page = { ...item, ...itemReplyFields, Bgheight: 100 }

test.each([
  ['is laid out for the window', laptop, {}, undefined, { width: 1259, height: 1259, fit: 1 }],
  [
    'keeps the pane in which it was written on, and fills the width',
    laptop,
    {},
    tablet,
    { width: 779, height: 779, fit: 1259 / 779 },
  ],
  ['with a fixed background is shown whole', laptop, { Bgfixed: 1 }, tablet, { width: 779, height: 1130, fit: 670 / 1130 }],
  [
    'with a fixed background is no wider than the window',
    tablet,
    { Bgfixed: 1 },
    laptop,
    { width: 1259, height: 670, fit: 779 / 1259 },
  ],
  ['is as high as a phone on its side', phone, { Bgheight: 56 }, undefined, { width: 823, height: 461, fit: 284 / 461 }],
  ['scrolls where it would be too small to read', phone, { Bgheight: 141 }, undefined, { fit: 1 }],
])('a page %s', (_, window, fields, writtenIn, expected) => {
  expect(sheetOf(window, { ...page, ...fields }, writtenIn)).toMatchObject(expected)
})

test('a sheet is moved and enlarged as a whole', () => {
  const sheet = sheetOf(laptop, page, tablet)
  const place = placeOf(sheet, { scale: 2, positionLeft: 0.1, positionTop: -0.5 })
  expect(place).toEqual({ left: expect.closeTo(125.9), top: expect.closeTo(-629.5), scale: expect.closeTo((2 * 1259) / 779) })
  expect(sheetTransform(placeOf(sheetOf(laptop, page), { scale: 1, positionLeft: 0, positionTop: 0 }))).toBeUndefined()
})

test.each([
  ['a page as it is', { width: 100, height: 200 }, { left: 0, top: 0 }, { left: 0, top: 0, width: 100, height: 200 }],
  [
    'a smaller one keeps its place',
    { width: 50, height: 100 },
    { left: 20, top: 0 },
    { left: 0, top: 0, width: 100, height: 200 },
  ],
  ['a larger one', { width: 160, height: 320 }, { left: 0, top: 10 }, { left: 0, top: 0, width: 160, height: 330 }],
  ['one moved up and left', { width: 160, height: 320 }, { left: -80, top: -10 }, { left: 80, top: 10, width: 180, height: 320 }],
])('scrolling reaches all of the content: %s', (_, content, place, area) => {
  expect(scrollArea({ width: 100, height: 200 }, content, place)).toEqual(area)
})
