import { execFileSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { soundPieces } from './soundPieces'
import { writeWav } from './wav'

/** MP3 frames of 128 kbit/s, which hold nothing, between tags. */
function mp3(frames: number, header: readonly number[], length: number) {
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
  return file.buffer
}

test.each([
  { name: 'MP3 of 44.1 kHz', file: mp3(9000, [0xff, 0xfb, 0x90, 0], 417), seconds: (9000 * 1152) / 44100, pieces: 3 },
  { name: 'MP3 of 22.05 kHz', file: mp3(100, [0xff, 0xf3, 0xc0, 0], 417), seconds: (100 * 576) / 22050, pieces: 1 },
  { name: 'WAV', file: writeWav({ rate: 8000, channels: [new Float32Array(8000 * 130)] }), seconds: 130, pieces: 3 },
  { name: 'another file', file: new ArrayBuffer(100), seconds: 0, pieces: 0 },
])('$name is cut into $pieces pieces, which make up all of it', ({ file, seconds, pieces }) => {
  const found = [...soundPieces(file)]
  expect(found).toHaveLength(pieces)
  expect(found.reduce((total, piece) => total + piece.seconds, 0)).toBeCloseTo(seconds)
  // Every piece but the last comes to whole samples of speech.
  for (const piece of found.slice(0, -1)) expect((piece.seconds * 16000) % 1).toBeCloseTo(0)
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
