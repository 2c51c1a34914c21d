import { aacFile, readAacTrack } from './aacTrack'
import { wavRate } from './wav'

/*
 * A browser decodes a file in one go and at its full rate, which takes 2 GB for a story of 40 minutes. MP3, M4A and plain WAV files
 * are cut into pieces of a minute or two, which are decoded one after another.
 */

/** A part of a sound file that can be decoded by itself. */
export interface SoundPiece {
  bytes: Uint8Array<ArrayBuffer>
  /** how long it is by itself, without what it repeats of its neighbours */
  seconds: number
  /** how much of the next piece follows, so that no sample lacks its neighbours */
  secondsAfter: number
}

/** So many frames come to whole samples at every usual rate. */
const framesPerPiece = 49 * 90
/** A frame may need what the ones before it hold. */
const repeatedFrames = 20

/** in kbit/s, for MPEG 1 and for its later versions with lower sample rates */
const bitrates = [
  [0, 32, 40, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320],
  [0, 8, 16, 24, 32, 40, 48, 56, 64, 80, 96, 112, 128, 144, 160],
] as const
const sampleRates = [44100, 48000, 32000]
/** What the sample rates are divided by, for the two bits that tell the version. */
const versions = [4, 0, 2, 1]
const monoMode = 3

interface Frame {
  length: number
  seconds: number
  /** the sample rate, and whether there is only one channel */
  format: string
}

/** Returns the MP3 frame at an offset, if there is one. */
function frameAt(bytes: Uint8Array, at: number): Frame | undefined {
  const [sync = 0, kind = 0, rates = 0, mode = 0] = bytes.subarray(at, at + 4)
  const isLayer3 = sync === 0xff && (kind & 0xe6) === 0xe2
  const version = versions[(kind >> 3) & 3]!
  const rate = (sampleRates[(rates >> 2) & 3] ?? 0) / version
  const bitrate = bitrates[version === 1 ? 0 : 1][rates >> 4]
  if (!isLayer3 || !version || !rate || !bitrate) return undefined
  const samples = version === 1 ? 1152 : 576
  return {
    length: Math.floor((samples * 125 * bitrate) / rate) + ((rates >> 1) & 1),
    seconds: samples / rate,
    format: `${rate} ${mode >> 6 === monoMode}`,
  }
}

/** Returns the offset after a tag with a title and a cover, if there is one. */
function afterTag(bytes: Uint8Array) {
  const isTag = new TextDecoder().decode(bytes.subarray(0, 3)) === 'ID3'
  return isTag ? 10 + bytes.subarray(6, 10).reduce((size, digits) => size * 128 + digits, 0) : 0
}

/** Other data may look like a frame, but no other frame follows it. */
function startsFrames(bytes: Uint8Array, at: number) {
  const frame = frameAt(bytes, at)
  return !!frame && frameAt(bytes, at + frame.length)?.format === frame.format
}

/** Yields the pieces of an MP3 file. It may be joined from files that each have their own tags, sample rate and channels. */
function* mp3Pieces(bytes: Uint8Array<ArrayBuffer>): Generator<SoundPiece> {
  for (let at = afterTag(bytes); startsFrames(bytes, at);) {
    const { seconds, format } = frameAt(bytes, at)!
    const starts = [at]
    for (let frame; (frame = frameAt(bytes, at))?.format === format; starts.push(at)) at += frame!.length
    yield* framePieces(starts.length - 1, seconds, (first, end) => bytes.slice(starts[first], starts[end]))
    while (at >= 0 && at < bytes.length && !startsFrames(bytes, at)) at = bytes.indexOf(0xff, at + 1)
  }
}

function* framePieces(
  count: number,
  seconds: number,
  take: (first: number, end: number) => Uint8Array<ArrayBuffer>,
): Generator<SoundPiece> {
  for (let first = 0; first < count; first += framesPerPiece) {
    const end = Math.min(first + framesPerPiece, count)
    const repeatedEnd = Math.min(end + repeatedFrames, count)
    const part = take(Math.max(0, first - repeatedFrames), repeatedEnd)
    yield { bytes: part, seconds: (end - first) * seconds, secondsAfter: (repeatedEnd - end) * seconds }
  }
}

const headerSize = 44
const wavSeconds = 60

function* wavPieces(bytes: Uint8Array<ArrayBuffer>): Generator<SoundPiece> {
  if (!wavRate(bytes.buffer) || new TextDecoder().decode(bytes.subarray(36, 40)) !== 'data') return
  const header = new DataView(bytes.buffer)
  const bytesPerSecond = header.getUint32(28, true)
  const end = Math.min(bytes.length, headerSize + header.getUint32(40, true))
  if (!bytesPerSecond) return
  const step = wavSeconds * bytesPerSecond
  for (let at = headerSize; at < end; at += step) {
    const next = Math.min(at + step, end)
    const repeatedEnd = Math.min(next + bytesPerSecond, end)
    const samples = bytes.subarray(Math.max(headerSize, at - bytesPerSecond), repeatedEnd)
    const part = new Uint8Array(headerSize + samples.length)
    part.set(bytes.subarray(0, headerSize))
    part.set(samples, headerSize)
    new DataView(part.buffer).setUint32(4, part.length - 8, true)
    new DataView(part.buffer).setUint32(40, samples.length, true)
    yield { bytes: part, seconds: (next - at) / bytesPerSecond, secondsAfter: (repeatedEnd - next) / bytesPerSecond }
  }
}

/** Yields the pieces of an M4A file as AAC files without a container. */
function* m4aPieces(bytes: Uint8Array<ArrayBuffer>): Generator<SoundPiece> {
  const track = readAacTrack(bytes)
  if (track) yield* framePieces(track.frames.length, track.secondsPerFrame, (first, end) => aacFile(bytes, track, first, end))
}

/** Yields the pieces of a sound file, or nothing if it can only be decoded whole. */
export function* soundPieces(file: ArrayBuffer) {
  const bytes = new Uint8Array(file)
  yield* wavPieces(bytes)
  yield* mp3Pieces(bytes)
  yield* m4aPieces(bytes)
}
