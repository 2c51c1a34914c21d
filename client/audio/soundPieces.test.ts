import { execFileSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { soundPieces } from './soundPieces'
import { writeWav } from './wav'

/** MP3 frames of 128 kbit/s, which hold nothing, between tags. */
function mp3(frames: number, header: readonly number[], length: number): Uint8Array<ArrayBuffer> {
  const tag = Uint8Array.from([
    ...new TextEncoder().encode('ID3'),
    4,
    0,
    0,
    0,
    0,
    1,
    2,
    ...Array.from({ length: 130 }, () => 0xff),
  ])
  const file = new Uint8Array(tag.length + frames * length + 128)
  file.set(tag)
  for (let i = 0; i < frames; i++) file.set(header, tag.length + i * length)
  return file
}
const [cd, low] = [mp3(9000, [0xff, 0xfb, 0x90, 0], 417), mp3(100, [0xff, 0xf3, 0xc0, 0], 417)]
const [cdSeconds, lowSeconds] = [(9000 * 1152) / 44100, (100 * 576) / 22050]

test.each([
  { name: 'MP3 of 44.1 kHz', file: cd.buffer, seconds: cdSeconds, pieces: 3 },
  { name: 'MP3 of 22.05 kHz', file: low.buffer, seconds: lowSeconds, pieces: 1 },
  {
    name: 'MP3 joined from both',
    file: Uint8Array.from([...low, ...cd, ...low]).buffer,
    seconds: cdSeconds + 2 * lowSeconds,
    pieces: 5,
  },
  { name: 'WAV', file: writeWav({ rate: 8000, channels: [new Float32Array(8000 * 130)] }), seconds: 130, pieces: 3 },
  { name: 'another file', file: new ArrayBuffer(100), seconds: 0, pieces: 0 },
])('$name is cut into $pieces pieces, which make up all of it', ({ file, seconds, pieces }) => {
  const found = [...soundPieces(file)]
  expect(found).toHaveLength(pieces)
  expect(found.reduce((total, piece) => total + piece.seconds, 0)).toBeCloseTo(seconds)
  // A piece that others of its kind follow comes to whole samples of speech.
  for (const piece of found) if (piece.secondsAfter) expect((piece.seconds * 16000) % 1).toBeCloseTo(0)
})

test('the recording of a phone is cut into AAC files, which begin with a frame', () => {
  const folder = mkdtempSync(join(tmpdir(), 'qelvo-m4a-'))
  const file = join(folder, '录音.m4a')
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', 'sine=d=210:r=44100', '-c:a', 'aac', file])
  const pieces = [...soundPieces(new Uint8Array(readFileSync(file)).buffer)]
  rmSync(folder, { recursive: true })
  expect(pieces.map(({ bytes }) => [...bytes.subarray(0, 2)])).toEqual([1, 2, 3].map(() => [0xff, 0xf1]))
  expect(pieces.reduce((total, { seconds }) => total + seconds, 0)).toBeCloseTo(210, 0)
})
