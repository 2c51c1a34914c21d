/** Decoded sound: samples from -1 to 1, one list for each channel. */
export interface Sound {
  /** The sample rate in Hz. */
  rate: number
  channels: readonly Float32Array[]
}

const headerSize = 44
const sampleSize = 2

/** Returns the header of a WAV file with 16-bit integer PCM. */
export function wavHeader({ rate, channels }: Sound): ArrayBuffer {
  const length = channels[0]?.length ?? 0
  const frameSize = sampleSize * channels.length
  const size = length * frameSize
  const file = new DataView(new ArrayBuffer(headerSize))
  const text = (at: number, letters: string) => [...letters].forEach((letter, i) => file.setUint8(at + i, letter.charCodeAt(0)))

  text(0, 'RIFF')
  file.setUint32(4, headerSize - 8 + size, true)
  text(8, 'WAVEfmt ')
  file.setUint32(16, 16, true) // size of the format chunk
  file.setUint16(20, 1, true) // integer PCM
  file.setUint16(22, channels.length, true)
  file.setUint32(24, rate, true)
  file.setUint32(28, rate * frameSize, true)
  file.setUint16(32, frameSize, true)
  file.setUint16(34, 8 * sampleSize, true)
  text(36, 'data')
  file.setUint32(40, size, true)
  return file.buffer
}

/** Returns samples as a WAV file holds them: interleaved and little-endian, like every device with a browser. */
export function wavSamples({ channels }: Pick<Sound, 'channels'>) {
  const length = channels[0]?.length ?? 0
  const samples = new Int16Array(length * channels.length)
  for (const [offset, channel] of channels.entries())
    for (let i = 0, at = offset; i < length; i++, at += channels.length) {
      const sample = channel[i]!
      // A negative sample reaches one step further than a positive one.
      samples[at] = sample < 0 ? Math.max(sample, -1) * 32768 : Math.min(sample, 1) * 32767
    }
  return samples
}

/** Encodes a WAV file. */
export function writeWav(sound: Sound): ArrayBuffer {
  const samples = new Uint8Array(wavSamples(sound).buffer)
  const file = new Uint8Array(headerSize + samples.length)
  file.set(new Uint8Array(wavHeader(sound)))
  file.set(samples, headerSize)
  return file.buffer
}

export const secondsOf = ({ rate, channels }: Sound) => (channels[0]?.length ?? 0) / rate

/** Returns the sound between two times, in seconds. */
export function crop({ rate, channels }: Sound, from: number, to: number): Sound {
  const [first, end] = [from, to].map((seconds) => Math.round(seconds * rate))
  return { rate, channels: channels.map((channel) => channel.slice(first, end)) }
}

/** Returns the peak of each of `count` equal segments, scaled so that the highest is 1. */
export function loudness({ channels: [samples = new Float32Array()] }: Sound, count: number): number[] {
  const peaks = Array.from({ length: count }, (_, segment) => {
    const [first, end] = [segment, segment + 1].map((edge) => Math.floor((edge * samples.length) / count))
    let peak = 0
    for (let i = first!; i < end!; i++) peak = Math.max(peak, Math.abs(samples[i]!))
    return peak
  })
  const loudest = Math.max(...peaks) || 1
  return peaks.map((peak) => peak / loudest)
}

/** Returns the sample rate that a plain WAV file states, if browsers can decode at it. */
export function wavRate(file: ArrayBuffer): number | undefined {
  if (file.byteLength < headerSize || new TextDecoder().decode(file.slice(8, 16)) !== 'WAVEfmt ') return undefined
  const rate = new DataView(file).getUint32(24, true)
  return rate >= 8000 && rate <= 96000 ? rate : undefined
}

/** Changes the sample rate by linear interpolation. */
export function resample(sound: Sound, rate: number): Sound {
  const step = sound.rate / rate
  const channels = sound.channels.map((source) => {
    const result = new Float32Array(Math.round(source.length / step))
    const last = source.length - 1
    for (let i = 0; i < result.length; i++) {
      const position = i * step
      const before = source[Math.min(Math.floor(position), last)]!
      const after = source[Math.min(Math.ceil(position), last)]!
      result[i] = before + (after - before) * (position % 1)
    }
    return result
  })
  return { rate, channels }
}

/** Joins two sounds of the same rate and number of channels, end to end. */
export function append(first: Sound, second: Sound): Sound {
  const channels = first.channels.map((start, i) => {
    const joined = new Float32Array(start.length + second.channels[i]!.length)
    joined.set(start)
    joined.set(second.channels[i]!, start.length)
    return joined
  })
  return { rate: first.rate, channels }
}
