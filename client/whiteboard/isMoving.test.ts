import sharp from 'sharp'
import { expect, test } from 'vitest'
import { isMoving } from './isMoving'

const frame = (background: string) =>
  sharp({ create: { width: 8, height: 8, channels: 3, background } })
    .png()
    .toBuffer()
const [red, blue] = await Promise.all(['red', 'blue'].map(frame))
const joined = sharp([red!, blue!], { join: { animated: true } })
/** A PNG names its number of frames in a chunk between its size and its pixels. */
const animatedPng = Buffer.concat([red!.subarray(0, 33), Buffer.from('\0\0\0\x08acTL\0\0\0\x02\0\0\0\0crc.'), red!.subarray(33)])

test.each([
  ['GIF', await joined.clone().gif().toBuffer(), await sharp(red).gif().toBuffer()],
  ['WebP', await joined.clone().webp().toBuffer(), await sharp(red).webp().toBuffer()],
  ['PNG', animatedPng, Buffer.concat([red!, Buffer.from('acTL')])],
])('a %s moves if it has several frames', (_, moving, still) => {
  expect([moving, still].map((file) => isMoving(file.toString('latin1')))).toEqual([true, false])
})
