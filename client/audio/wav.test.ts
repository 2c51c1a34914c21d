/*
 * Checks WAV encoding, cropping, peaks and resampling against small cases that can be worked out
 * by hand.
 */
import { expect, test } from 'vitest'
import { resample, crop, loudness, secondsOf, writeWav } from './wav'

const text = (file: DataView, at: number) => String.fromCharCode(...new Uint8Array(file.buffer, at, 4))

// `sizes` lists the RIFF size, sample rate, bytes per second, bytes per frame and data size. In
// the second case a frame takes 2 channels × 2 bytes = 4, so 10 samples take 40 bytes, the RIFF
// size is 36 + 40 = 76, and a second takes 44100 × 4 = 176400.
test.each([
  { rate: 16000, channels: 1, length: 16000, sizes: [32036, 16000, 32000, 2, 32000] },
  { rate: 44100, channels: 2, length: 10, sizes: [76, 44100, 176400, 4, 40] },
  { rate: 8000, channels: 1, length: 0, sizes: [36, 8000, 16000, 2, 0] },
])('a header tells of $length samples, $channels channels, $rate a second', ({ rate, channels, length, sizes }) => {
  const file = new DataView(writeWav({ rate, channels: Array.from({ length: channels }, () => new Float32Array(length)) }))
  expect(file.byteLength).toBe(44 + 2 * channels * length)
  expect([0, 8, 12, 36].map((at) => text(file, at))).toEqual(['RIFF', 'WAVE', 'fmt ', 'data'])
  expect([16, 20, 22, 34].map((at) => file.getUint16(at, true))).toEqual([16, 1, channels, 16])
  const [whole, samples, bytes, frame, data] = sizes
  expect([4, 24, 28, 40].map((at) => file.getUint32(at, true))).toEqual([whole, samples, bytes, data])
  expect(file.getUint16(32, true)).toBe(frame)
})

test('samples are clamped, truncated, and lie side by side', () => {
  const left = Float32Array.of(1, 0.5, -0.1, 2)
  const right = Float32Array.of(-1, -0.5, 0, -2)
  const samples = new Int16Array(writeWav({ rate: 8000, channels: [left, right] }), 44)
  // 0.5 × 32767 = 16383.5 loses its fraction, as does -0.1 × 32768 = -3276.8; 2 and -2 end at the
  // limits.
  expect([...samples]).toEqual([32767, -32768, 16383, -16384, -3276, 0, 32767, -32768])
})

test('a part is cut out to the sample, in every channel', () => {
  const channel = Float32Array.from({ length: 30 }, (_, i) => i / 30)
  // At 10 samples a second, 10.4 and 20.6 round to 10 and 21. The end is exclusive, which leaves
  // 11 samples.
  const cropped = crop({ rate: 10, channels: [channel, channel] }, 1.04, 2.06)
  expect(cropped.channels).toEqual([channel.slice(10, 21), channel.slice(10, 21)])
  expect(secondsOf(cropped)).toBe(1.1)
})

// The halves of the first case peak at 0.2 and 0.4, and dividing by 0.4 gives 0.5 and 1. Silent
// and empty sounds must give 0, not the NaN of 0 / 0.
test.each([
  { samples: [0, 0.2, -0.4, 0.1], peaks: [0.5, 1] },
  { samples: [0, 0, 0, 0], peaks: [0, 0] },
  { samples: [], peaks: [0, 0] },
])('$samples looks like $peaks', ({ samples, peaks }) => {
  expect(loudness({ rate: 8000, channels: [Float32Array.from(samples)] }, 2)).toEqual(peaks)
})

// From 8000 Hz the step is 0.5, and position 2.5 lies past the last sample, so that sample is
// repeated. From 24000 Hz the step is 1.5: 4 / 1.5 rounds to 3 samples, at 0, 1.5 and 3.
test.each([
  { rate: 8000, samples: [0, 1, 0.5], resampled: [0, 0.5, 1, 0.75, 0.5, 0.5] },
  { rate: 16000, samples: [0, 1, 0.5], resampled: [0, 1, 0.5] },
  { rate: 24000, samples: [0, 1, 0.5, 0.25], resampled: [0, 0.75, 0.25] },
])('$rate Hz is interpolated to 16000 Hz', ({ rate, samples, resampled }) => {
  expect([...resample({ rate, channels: [Float32Array.from(samples)] }, 16000).channels[0]!]).toEqual(resampled)
})
