/*
 * Checks prices, the summary shown to an author and the order number, with plain lesson objects
 * and a list price of 30.
 */
import { expect, test } from 'vitest'
import { feeKinds } from './lesson'
import { lessonPrice, orderNumber, priceText } from './prices'

const lesson = (Title: string, Feeid: number, Price = 0) => ({ ID: 1, Title, Feeid, Price })

// In the last case the plain sum would be 0.30000000000000004, which `totalPrice` rounds to 0.3.
test.for([
  [
    [lesson('春', feeKinds.premium), lesson('夏', feeKinds.premium, 50)],
    '你选择了2门课程。其中版权课程价格为：春：30 元、夏：50 元。总价是：80 元。有效期1年',
  ],
  [
    [lesson('秋', feeKinds.charged, 99), lesson('冬', feeKinds.public, 99)],
    '你选择了2门课程。其它课程不收费。总价是：0 元。有效期1年',
  ],
  [
    [lesson('一', feeKinds.premium, 0.1), lesson('二', feeKinds.premium, 0.2)],
    '你选择了2门课程。其中版权课程价格为：一：0.1 元、二：0.2 元。总价是：0.3 元。有效期1年',
  ],
] as const)('lessons are priced against a list price of 30 (%#)', ([lessons, expected]) => {
  expect(priceText(lessons, 30)).toBe(expected)
})

test('a charged lesson that is bought costs the list price, whatever its own', () => {
  expect(lessonPrice(lesson('秋', feeKinds.charged, 99), 30)).toBe(30)
})

test('an order number has no leading zeros, and counts months from 0', () => {
  // The month 11 is December, and 5 and 9 stay single digits. The buyer 7 follows the seconds
  // directly.
  expect(orderNumber(new Date(2025, 11, 19, 21, 5, 9), 7, 'lesson', [12, 34])).toBe('2025111921597lesson12_34')
})
