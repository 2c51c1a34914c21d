/*
 * Round-trips pixels through the PNG writer and sharp's decoder, then checks the refusal.
 */
import sharp from 'sharp'
import { expect, test } from 'vitest'
import { indexedPng } from './indexedPng'

test('a drawing with few colours, some half transparent, keeps every pixel; a photo has too many', async () => {
  // The alpha repeats every 256 pixels and fixes the parity, so these 600 pixels have exactly 256
  // colours, the most that is accepted.
  const pixels = Uint32Array.from({ length: 30 * 20 }, (_, i) => ((i % 256) << 24) | (i % 2 ? 0x0000ff : 0x80ff00))
  const file = await (await indexedPng(pixels, 30))!.arrayBuffer()
  const { data, info } = await sharp(file).ensureAlpha().raw().toBuffer({ resolveWithObject: true })
  expect([info.width, info.height]).toEqual([30, 20])
  expect(new Uint32Array(new Uint8Array(data).buffer)).toEqual(pixels)
  expect(
    await indexedPng(
      Uint32Array.from({ length: 257 }, (_, i) => i),
      257,
    ),
  ).toBeUndefined()
})
