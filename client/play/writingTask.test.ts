/*
 * Checks what a child is told to write in an area, and when the area's title is left off the page
 * because a text there already says it.
 */
import { expect, test } from 'vitest'
import { item, itemReplyFields } from '../../records/item'
import { displays, type Item0, item0, item0ReplyFields, uses } from '../../records/item0'
import { taskOnPage, writingTask } from './writingTask'

const element = (fields: Partial<Item0>): Item0 => ({ ...item0, ...item0ReplyFields, ...fields })
/**
 * This title counts as none, so neighbouring texts are used.
 */
const area = element({ Title: '手写', Static: uses.hand, Top0: 40, Height0: 20 })

test('a child who writes sees what stands beside the area, or its own title', () => {
  const itemvstatics = [
    element({ Title: '春', Top0: 30 }),
    element({ Title: '写一写', Top0: 20 }),
    element({ Title: '第一课', Top0: 2 }),
    element({ Title: '花', Top0: 39, Txtpic: displays.picture }),
  ]
  const page = { ...item, ...itemReplyFields, itemvstatics, itemvstars: [element({ Title: '★', Static: uses.star, Top0: 45 })] }
  // The two nearest texts are listed from top to bottom, not by distance; the closer picture and
  // star are no candidates.
  expect(writingTask(area, page)).toBe('写一写　春')
  expect(writingTask({ ...area, Title: '写三个“春”字' }, page)).toBe('写三个“春”字')
  expect(writingTask(area)).toBe('')
})

// Whole phrases are compared: 月 inside a longer run does not match, but set off by punctuation it
// does.
test.each([
  ['月', '床前明月光，', '月'],
  ['月', '写一写：月', ''],
  ['月', '把“月”字写三遍', ''],
  ['写一写月字。', '写一写月字', ''],
  ['手写', '写一写', ''],
])('an area titled %s beside “%s” shows “%s”', (Title, text, shown) => {
  const page = { ...item, ...itemReplyFields, itemvstatics: [element({ Title: text })] }
  expect(taskOnPage({ ...area, Title }, page)).toBe(shown)
})
