/*
 * Checks which columns and sizes a lesson or a question gets in a phone's window, and that a wider
 * window leaves them alone.
 */
import { expect, test } from 'vitest'
import { item } from '../../records/item'
import { displays } from '../../records/item0'
import { type Lesson, lesson } from '../../records/lesson'
import { lessonIn, questionIn } from './phoneLayout'

const phone = { width: 400, height: 800 }
const { text, picture } = displays

// At 400 pixels the least text of 28 is 7%, and the least picture of 120 is 30%. A picture box 10
// wide is cramped, so four columns become two and it doubles to 20 by 8. Only the listed fields
// are compared.
test.each<[string, number, Partial<Lesson>, Partial<Lesson>]>([
  ['a tablet changes nothing', 768, { Txtpic: text, Col1: 4, Fsize1: 2 }, { Col1: 4, Fsize1: 2 }],
  ['large text keeps its columns', 400, { Txtpic: text, Col1: 4, Fsize1: 10 }, { Col1: 4, Fsize1: 10 }],
  ['small text grows, in fewer columns', 400, { Txtpic: text, Col1: 3, Fsize1: 4 }, { Col1: 2, Fsize1: 7 }],
  ['small pictures grow', 400, { Txtpic0: picture, Col2: 4, Psizew4: 10, Psizeh4: 4 }, { Col2: 2, Psizew4: 20, Psizeh4: 8 }],
  ['a high box gets no higher', 400, { Txtpic0: picture, Col2: 4, Psizew4: 20, Psizeh4: 34 }, { Psizew4: 40, Psizeh4: 34 }],
])('%s', (_, width, own, shown) => {
  expect(lessonIn({ ...phone, width }, { ...lesson, ...own } as Lesson)).toMatchObject(shown)
})

test('a question with columns of its own follows the same rule', () => {
  expect(questionIn(phone, { ...item, Col3: 6, Fsize4: 3 }, text)).toMatchObject({ Col3: 3, Fsize4: 7 })
})
