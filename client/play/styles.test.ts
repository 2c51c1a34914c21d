/*
 * Checks the CSS values computed for elements, pictures, strips, texts and question grids. All
 * tests share one pane and records built from defaults, and each overrides just the fields it is
 * about, so an expected pixel value also depends on those defaults.
 */
import { expect, test } from 'vitest'
import { item, itemReplyFields } from '../../records/item'
import { item0, item0ReplyFields } from '../../records/item0'
import { lesson, lessonReplyFields } from '../../records/lesson'
import { colsOf, gridTextStyle, slotValues } from './gridStyles'
import { boxStyle, css, pictureStyle, stripStyle, textStyle } from './styles'

/**
 * Changing a number here shifts nearly all pixel values expected below.
 */
const pane = { width: 1920, height: 1030, width0: 1920, scrollWidth: 21 }
const page = { ...item, ...itemReplyFields }
const element = { ...item0, ...item0ReplyFields }
const book = { ...lesson, ...lessonReplyFields }

test('a box is placed in percent of the page width', () => {
  expect(boxStyle(pane, element, 0)).toMatchObject({ left: '760px', top: '380px', width: '380px', height: '133px' })
})

// The box is 380 by 133. A 400 by 300 picture is limited by height: 400 × 133 / 300 gives 177, and
// half the remaining width is 101. Without a size, no ratio exists and the box is filled.
test.each([
  ['higher than its box', { Picwidth: 400, Picheight: 300 }, { width: '177px', height: '133px', left: '101px', top: '0px' }],
  ['wider than its box', { Picwidth: 1600, Picheight: 300 }, { width: '380px', height: '71px', left: '0px', top: '31px' }],
  ['of unknown size', {}, { width: '380px', height: '133px', left: '0px', top: '0px' }],
  [
    'with a border, at the bottom',
    { Picwidth: 1600, Picheight: 300, Bgy: 'bottom', Picbwidth: 2 },
    { left: '-2px', top: '60px' },
  ],
])('a picture %s keeps its proportions', (_, fields, place) => {
  // The row's fields come last, so that they can replace the centring.
  expect(pictureStyle(pane, { ...element, Zoom: 1, Bgx: 'center', Bgy: 'center', ...fields }, 0)).toMatchObject(place)
})

test('a strip repeats tiles as wide as the letters', () => {
  // Both Zoom and Picblur are overridden by the strip, hence no mask despite a blur of 20.
  const strip = { ...element, Zoom: 2, Bgratio: 1.5, Picblur: 20 }
  expect(stripStyle(pane, strip, 0, '/a.png')).toMatchObject({ backgroundSize: '96px 144px', backgroundImage: 'url("/a.png")' })
  expect(stripStyle(pane, strip, 0, '/a.png').maskImage).toBeUndefined()
})

test('a text takes the nearest font that is set, an outline, and its colour once read', () => {
  const at = { lesson: { ...book, Ffamily: 'Song' }, page: { ...page, Ffamily: 'Kai', Fcolor40: 'green' }, ulOffset: 5 }
  expect(textStyle(pane, element, 0, at)).toMatchObject({
    fontFamily: expect.stringMatching(/^Kai,/),
    fontSize: '94.95px',
    color: '#000000',
  })
  expect(textStyle(pane, element, 0, at).textShadow).toContain('5px 0 5px #FFFFFF')
  // The reading colour comes from the page, as the element sets none; face 1 keeps its own.
  expect(textStyle(pane, element, 0, { ...at, read: true }).color).toBe('green')
  expect(textStyle(pane, element, 1, { ...at, read: true }).color).toBe('#880000')
})

test('a question page has styles of its own only with columns of its own', () => {
  const grid = { ...page, Ffamily: 'Kai', Fsize4: 20, Fcolor4: 'red' }
  // Without Col3 the page's size and colour are ignored; with it, 20 percent of 1920 gives 384.
  expect(gridTextStyle(pane, slotValues(book, grid, 4), element)).toMatchObject({ fontSize: '192px', color: '#000000' })
  expect(gridTextStyle(pane, slotValues(book, { ...grid, Col3: 3 }, 4), element)).toMatchObject({
    fontSize: '384px',
    color: 'red',
    fontFamily: expect.stringMatching(/^Kai,/),
  })
  expect([colsOf({ Col2: 4 }, { Col3: 3 }), colsOf({ Col2: 4 }, { Col3: 0 })]).toEqual([3, 4])
})

test('a style becomes text, without what is not set', () => {
  // Zero must survive: undefined alone is skipped.
  expect(css({ fontSize: '5px', zIndex: 0, color: undefined })).toBe('font-size:5px;z-index:0;')
})
