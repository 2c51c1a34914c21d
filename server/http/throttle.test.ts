import { expect, test } from 'vitest'
import { networkOf, Throttle } from './throttle'

test('waits double after the free tries, end with time and with a success, and hold for one key only', () => {
  let now = 1_000_000
  const throttle = new Throttle(2, 15, () => now)
  const waits = Array.from({ length: 4 }, () => {
    throttle.count('小明')
    return throttle.wait('小明')
  })
  expect(waits).toEqual([0, 10, 20, 40])
  expect(throttle.wait('小红')).toBe(0)

  now += 39_500
  expect(throttle.wait('小明')).toBe(1)
  now += 500
  expect(throttle.wait('小明')).toBe(0)

  for (let i = 0; i < 20; i++) throttle.count('小明')
  expect(throttle.wait('小明')).toBe(15 * 60)
  now += 60 * 60_000
  throttle.count('小明')
  expect(throttle.wait('小明')).toBe(0)

  for (let i = 0; i < 2; i++) throttle.count('小明')
  expect(throttle.wait('小明')).toBe(20)
  throttle.forget('小明')
  expect(throttle.wait('小明')).toBe(0)
})

test.each([
  ['192.168.1.7', '192.168.1.7'],
  ['::ffff:10.0.0.1', '10.0.0.1'],
  ['2001:db8:0:1:aaaa:bbbb:cccc:dddd', '2001:db8:0:1'],
  ['2001:db8:0:1::9', '2001:db8:0:1'],
  ['2001:db8::9', '2001:db8:0:0'],
  ['::1', '0:0:0:0'],
])('%s counts as %s', (ip, network) => expect(networkOf(ip)).toBe(network))
