// Phones write into photos and films where they were taken. That is overwritten in place, so nothing is compressed again and a
// photo keeps its rotation.
import { open, readFile, writeFile } from 'node:fs/promises'
import { mediaKinds } from '../../records/media'
import type { FileInfo } from './inspect'

/** The EXIF directory's entry that points to the position's own directory. */
const positionTag = 0x8825
/** Bytes of a value, by the type of its entry. */
const valueBytes = [0, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8]
/** A photo has an EXIF block of its own and one in each picture that it embeds. A made-up file could have millions. */
const maxBlocks = 100

/** Empties the position's directory in an EXIF block, whose offsets count from its start. Returns whether there was one. */
function clearBlock(block: Buffer, isLittleEndian: boolean): boolean {
  const short = (at: number) => (isLittleEndian ? block.readUInt16LE(at) : block.readUInt16BE(at))
  const long = (at: number) => (isLittleEndian ? block.readUInt32LE(at) : block.readUInt32BE(at))
  const entriesAt = (directory: number) => Array.from({ length: short(directory) }, (_, i) => directory + 2 + 12 * i)
  const pointer = entriesAt(long(4)).find((entry) => short(entry) === positionTag)
  if (!pointer) return false
  const directory = long(pointer + 8)
  const entries = entriesAt(directory)
  for (const entry of entries) {
    const size = (valueBytes[short(entry + 2)] ?? 0) * long(entry + 4)
    if (size > 4) block.fill(0, long(entry + 8), Math.min(long(entry + 8) + size, block.length))
  }
  block.fill(0, directory, directory + 2 + 12 * entries.length)
  return true
}

function clearExif(bytes: Buffer): boolean {
  let isCleared = false
  for (const header of ['II*\0', 'MM\0*']) {
    let at = bytes.indexOf(header, 0, 'latin1')
    for (let blocks = 0; at >= 0 && blocks < maxBlocks; blocks++) {
      try {
        isCleared = clearBlock(bytes.subarray(at), header.startsWith('I')) || isCleared
      } catch (error) {
        // These bytes were no EXIF block.
        if (!(error instanceof RangeError)) throw error
      }
      at = bytes.indexOf(header, at + header.length, 'latin1')
    }
  }
  return isCleared
}

/** Overwrites what a pattern finds in the bytes' text with zeros. Returns whether it found anything. */
function clearText(bytes: Buffer, pattern: RegExp): boolean {
  const found = [...bytes.toString('latin1').matchAll(pattern)]
  for (const { index, 0: text } of found) bytes.write(text.replace(/\d/g, '0'), index, 'latin1')
  return found.length > 0
}

/** Photos repeat their position as text, as in `exif:GPSLatitude="39,54.5N"`. */
const photoPosition = /GPSL(at|ong)itude(="|>)[^"<]+/g
/** Films have it as in `+39.9042+116.4074/`. */
const filmPosition = /[+-]\d\d(\.\d+)?[+-]\d{3}(\.\d+)?([+-]\d+(\.\d+)?)?\//g

const maxHeaderBytes = 64 * 2 ** 20

/** An MP4 or QuickTime film is a row of boxes, one of which describes the others. Only that one is read. */
async function clearFilm(file: string) {
  const handle = await open(file, 'r+')
  try {
    const { size: end } = await handle.stat()
    const header = Buffer.alloc(16)
    for (let at = 0, size = 0; at < end; at += size) {
      await handle.read(header, 0, 16, at)
      size = header.readUInt32BE(0)
      if (size === 1) size = Number(header.readBigUInt64BE(8))
      if (size < 8) return
      if (header.toString('latin1', 4, 8) !== 'moov' || size > maxHeaderBytes) continue
      const box = Buffer.alloc(size)
      await handle.read(box, 0, size, at)
      if (clearText(box, filmPosition)) await handle.write(box, 0, size, at)
    }
  } finally {
    await handle.close()
  }
}

/** Removes the position from a photo or film. */
export async function removePosition(file: string, { Type, demuxer }: FileInfo) {
  if (demuxer === 'mov') await clearFilm(file)
  if (Type !== mediaKinds.picture) return
  const bytes = await readFile(file)
  const hadExif = clearExif(bytes)
  const hadText = bytes.includes('GPSL') && clearText(bytes, photoPosition)
  if (hadExif || hadText) await writeFile(file, bytes)
}
