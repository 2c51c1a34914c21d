import { mkdtempSync, rmSync } from 'node:fs'
import { readFile, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import sharp from 'sharp'
import { afterAll, expect, test } from 'vitest'
import { ffmpeg } from './ffmpeg'
import { inspectFile } from './inspect'
import { removePosition } from './position'

const folder = mkdtempSync(join(tmpdir(), 'qelvo-position-'))
afterAll(() => rmSync(folder, { recursive: true }))
const file = join(folder, 'file')

const xmp = '<x:xmpmeta xmlns:x="adobe:ns:meta/"><rdf exif:GPSLatitude="51,30.5N"/></x:xmpmeta>'
const photo = sharp({ create: { width: 60, height: 30, channels: 3, background: 'red' } })
  .withExif({ IFD0: { Make: 'Phone' }, IFD3: { GPSLatitudeRef: 'N', GPSLatitude: '51/1 30/1 1145258561/100000000' } })
  .withXmp(xmp)
  .withMetadata({ orientation: 6 })
/** The seconds' numerator as EXIF stores it, in either order of bytes. */
const seconds = /ABCD|DCBA/

test.each(['jpeg', 'webp', 'png', 'avif'] as const)('a photo loses its position and keeps its rotation: %s', async (format) => {
  const before = await photo.clone().toFormat(format).toBuffer()
  await writeFile(file, before)
  expect(before.toString('latin1')).toMatch(seconds)
  await removePosition(file, (await inspectFile(file))!)
  const after = await readFile(file)
  expect(after.toString('latin1')).not.toMatch(seconds)
  expect(after.toString('latin1')).not.toContain('51,30.5N')
  expect(after).toHaveLength(before.length)
  const { exif, autoOrient } = await sharp(after).metadata()
  expect(autoOrient).toEqual({ width: 30, height: 60 })
  expect(exif!.toString('latin1')).toContain('Phone')
})

test('a film loses its position', async () => {
  const film = ['-f', 'lavfi', '-i', 'color=red:s=32x32:d=0.2', '-c:v', 'libx264', '-metadata', 'location=+39.9042+116.4074/']
  await ffmpeg(...film, '-f', 'mov', '-y', file)
  expect(await readFile(file, 'latin1')).toContain('+39.9042')
  const info = (await inspectFile(file))!
  await removePosition(file, info)
  expect(await readFile(file, 'latin1')).toContain('+00.0000+000.0000/')
  expect(await inspectFile(file)).toEqual(info)
})
