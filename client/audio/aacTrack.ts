/** The AAC frames of an M4A file, as phones record it. */
interface AacTrack {
  /** the offset and length of each frame */
  frames: [offset: number, length: number][]
  secondsPerFrame: number
  /** the index of its sample rate, and its number of channels */
  rateIndex: number
  channels: number
}

const sampleRates = [96000, 88200, 64000, 48000, 44100, 32000, 24000, 22050, 16000, 12000, 11025, 8000, 7350]
const samplesPerFrame = 1024

/** Yields the boxes between two offsets, each with the offsets of its content. */
function* boxes(file: DataView, from: number, end: number) {
  for (let at = from; at + 8 <= end;) {
    const name = String.fromCharCode(...[4, 5, 6, 7].map((i) => file.getUint8(at + i)))
    const size = file.getUint32(at)
    const isLong = size === 1 && at + 16 <= end
    const next = size === 0 ? end : at + (isLong ? Number(file.getBigUint64(at + 8)) : size)
    if (next < at + 8 || next > end) return
    yield { name, from: at + (isLong ? 16 : 8), end: next }
    at = next
  }
}

/** Returns the offset of the content of the first box at a path, and undefined if there is none. */
function find(file: DataView, [name, ...path]: string[], from: number, end: number): number | undefined {
  for (const box of boxes(file, from, end)) {
    if (box.name !== name) continue
    const found = path.length ? find(file, path, box.from, box.end) : box.from
    if (found !== undefined) return found
  }
  return undefined
}

/** Returns the offset of the decoder's settings, which lie in nested descriptors with lengths of one to four bytes. */
function findSettings(file: DataView, description: number) {
  let at = description + 4
  for (const skipped of [3, 13, 0]) {
    do at++
    while (file.getUint8(at) & 0x80)
    at += 1 + skipped
  }
  return at
}

function readTrack(file: DataView, sound: number, end: number): AacTrack | undefined {
  const table = (name: string) => find(file, [name], sound, end)
  const [description, sizes, chunks, runs] = ['stsd', 'stsz', 'stco', 'stsc'].map(table)
  if (!description || !sizes || !chunks || !runs) return undefined
  const entryEnd = description + 8 + file.getUint32(description + 8)
  const decoder = find(file, ['esds'], description + 44, entryEnd)
  if (!decoder) return undefined
  const settings = file.getUint16(findSettings(file, decoder))
  const rateIndex = (settings >> 7) & 15
  const channels = (settings >> 3) & 15
  const rate = sampleRates[rateIndex]
  if (!rate || !channels) return undefined

  const frames: AacTrack['frames'] = []
  const count = file.getUint32(sizes + 8)
  const fixedSize = file.getUint32(sizes + 4)
  for (let chunk = 0, run = 0; chunk < file.getUint32(chunks + 4); chunk++) {
    const isNextRun = run + 1 < file.getUint32(runs + 4) && file.getUint32(runs + 20 + 12 * run) === chunk + 1
    if (isNextRun) run++
    let offset = file.getUint32(chunks + 8 + 4 * chunk)
    for (let left = file.getUint32(runs + 12 + 12 * run); left && frames.length < count; left--) {
      const length = fixedSize || file.getUint32(sizes + 12 + 4 * frames.length)
      frames.push([offset, length])
      offset += length
    }
  }
  return { frames, secondsPerFrame: samplesPerFrame / rate, rateIndex, channels }
}

/** Reads where the frames of an M4A file lie. Returns undefined for any other file, and for a damaged one. */
export function readAacTrack(bytes: Uint8Array): AacTrack | undefined {
  const file = new DataView(bytes.buffer)
  try {
    for (const movie of boxes(file, 0, bytes.length))
      for (const track of movie.name === 'moov' ? boxes(file, movie.from, movie.end) : []) {
        const sound = track.name === 'trak' && find(file, ['mdia', 'minf', 'stbl'], track.from, track.end)
        const found = sound && readTrack(file, sound, track.end)
        if (found) return found
      }
  } catch (error) {
    if (!(error instanceof RangeError)) throw error
  }
  return undefined
}

const headerSize = 7

/** Returns frames as a file of their own, each with a header. */
export function aacFile(bytes: Uint8Array, { frames, rateIndex, channels }: AacTrack, first: number, end: number) {
  const chosen = frames.slice(first, end)
  const file = new Uint8Array(chosen.reduce((size, [, length]) => size + headerSize + length, 0))
  let at = 0
  for (const [offset, length] of chosen) {
    const size = headerSize + length
    const header = [
      0xff,
      0xf1,
      0x40 | (rateIndex << 2) | (channels >> 2),
      ((channels & 3) << 6) | (size >> 11),
      (size >> 3) & 0xff,
    ]
    file.set([...header, ((size & 7) << 5) | 0x1f, 0xfc], at)
    file.set(bytes.subarray(offset, offset + length), at + headerSize)
    at += size
  }
  return file
}
