import { open, readFile, stat, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import sharp from 'sharp'
import { mediaKinds } from '../../records/media'
import { refuse } from '../http/endpoint'
import { Missing, run } from '../services/run'
import { limitConcurrency } from '../services/limitConcurrency'
import { cleanSvg } from './svg'

/** What a file is by its content. */
interface Examined {
  Type: number
  /** the extension that its content deserves */
  extension: string
  /** pixels, as shown */
  Width: number
  Height: number
  /** the reader that ffmpeg must use, so that no file can make it open another one */
  reader?: string
}

/** Larger pictures would fill the memory; phones take up to 108 million pixels. */
const limits = { limitInputPixels: 120e6, failOn: 'truncated' } as const
const pictureFormats: Record<string, string> = { jpeg: 'jpg', png: 'png', gif: 'gif', webp: 'webp', heif: 'avif' }

/** How recordings begin, which reader understands them, and their extension with and without moving pictures. */
const recordings: [start: RegExp, reader: string, moving: string, still: string][] = [
  [/^....ftypqt/s, 'mov', 'mov', 'm4a'],
  [/^....(ftyp(?!avif|avis|heic|mif1)|moov|mdat|wide|free)/s, 'mov', 'mp4', 'm4a'],
  [/^.E\xdf\xa3.{4,60}webm/s, 'matroska', 'webm', 'webm'],
  [/^OggS/, 'ogg', 'ogg', 'ogg'],
  [/^RIFF....WAVE/s, 'wav', '', 'wav'],
  [/^(ID3|\xff[\xe2-\xe7\xf2-\xf7\xfa-\xff])/, 'mp3', '', 'mp3'],
]
const recordingOf = (head: string) => recordings.find(([start]) => start.test(head))

const ffmpeg = (...args: string[]) =>
  run('ffmpeg', ['-v', 'error', '-nostdin', '-y', '-protocol_whitelist', 'file,pipe', ...args])

/** Looks into a file. A drawing is cleaned and a bitmap becomes a PNG on the way. Answers undefined for no medium. */
export async function examine(file: string): Promise<Examined | undefined> {
  const head = await beginning(file)
  if (head.startsWith('PK\x03\x04')) return { Type: mediaKinds.package, extension: 'zip', Width: 0, Height: 0 }
  if (/^(\xef\xbb\xbf)?\s*</.test(head)) return drawing(file)
  const found = recordingOf(head)
  if (found) return recording(file, ...found)
  if (!head.startsWith('BM')) return picture(file)
  const png = await ffmpeg('-f', 'bmp_pipe', '-i', file, '-f', 'image2pipe', '-c:v', 'png', '-').catch(unreadable)
  if (png) await writeFile(file, png)
  return png && picture(file)
}

/** What a reader can't read is no medium; a reader that isn't there is another matter. */
function unreadable(error: unknown): undefined {
  if (error instanceof Missing) throw error
}

async function beginning(file: string) {
  const handle = await open(file)
  try {
    const { buffer, bytesRead } = await handle.read(Buffer.alloc(512), 0, 512, 0)
    return buffer.toString('latin1', 0, bytesRead)
  } finally {
    await handle.close()
  }
}

async function picture(file: string): Promise<Examined | undefined> {
  const facts = await sharp(file, limits).metadata().catch(unreadable)
  const extension = pictureFormats[facts?.format ?? '']
  return facts && extension
    ? { Type: mediaKinds.picture, extension, Width: facts.autoOrient.width, Height: facts.autoOrient.height }
    : undefined
}

/** Bytes: drawings and subtitles are read whole. In lesson files they come as large as those. */
const longestText = 10 * 2 ** 20

export async function readText(file: string): Promise<Buffer> {
  if ((await stat(file)).size > longestText) refuse('上传文件格式错误！')
  return readFile(file)
}

async function drawing(file: string): Promise<Examined | undefined> {
  const clean = cleanSvg((await readText(file)).toString())
  if (!clean) return undefined
  await writeFile(file, clean)
  const facts = await sharp(Buffer.from(clean), limits).metadata().catch(unreadable)
  return facts && { Type: mediaKinds.picture, extension: 'svg', Width: facts.width, Height: facts.height }
}

async function recording(file: string, _: RegExp, reader: string, moving: string, still: string): Promise<Examined | undefined> {
  const sound = { Type: mediaKinds.sound, extension: still, Width: 0, Height: 0 }
  try {
    const facts = await probe(file, reader)
    if (!facts.Width || !moving) return facts.sounding ? sound : undefined
    return { Type: mediaKinds.video, extension: moving, Width: facts.Width, Height: facts.Height, reader }
  } catch (error) {
    if (!(error instanceof Missing)) return undefined
    // Without ffprobe a sound is known by its first bytes; a video needs its measures.
    if (moving && still !== 'ogg') throw error
    return sound
  }
}

interface Probed {
  streams: {
    codec_type: string
    width?: number
    height?: number
    nb_frames?: string
    avg_frame_rate?: string
    disposition?: { attached_pic: number }
    side_data_list?: { rotation?: number }[]
  }[]
  format: { duration?: string }
}
const probed = 'stream=codec_type,width,height,nb_frames,avg_frame_rate:stream_disposition=attached_pic:stream_side_data=rotation'

/** What ffprobe tells of a recording: measures in pixels as shown, seconds, frames a second. */
async function probe(file: string, reader: string) {
  const told = await run(
    'ffprobe',
    ['-v', 'error', '-f', reader, '-show_entries', `${probed}:format=duration`, '-of', 'json', file],
    20,
  )
  const { streams, format } = JSON.parse(told.toString()) as Probed
  const moving = streams.find((stream) => stream.codec_type === 'video' && !stream.disposition?.attached_pic)
  const turned = moving?.side_data_list?.some(({ rotation = 0 }) => Math.abs(rotation) % 180 === 90)
  const [Width = 0, Height = 0] = turned ? [moving?.height, moving?.width] : [moving?.width, moving?.height]
  const [frames = 0, seconds = 1] = (moving?.avg_frame_rate ?? '').split('/').map(Number)
  const Videolength = Number(format.duration) || 0
  const Framerate = Math.round((frames / (seconds || 1)) * 100) / 100
  const Frames = Number(moving?.nb_frames) || Math.floor(Videolength * Framerate)
  return { sounding: streams.some((stream) => stream.codec_type === 'audio'), Width, Height, Videolength, Framerate, Frames }
}

/** The measures of a stored picture or video. */
export async function measure(file: string) {
  const found = recordingOf(await beginning(file))
  if (found) {
    const { sounding: _, ...facts } = await probe(file, found[1])
    return facts
  }
  const { autoOrient } = await sharp(file, limits).metadata()
  return { Width: autoOrient.width, Height: autoOrient.height, Videolength: 0, Framerate: 0, Frames: 0 }
}

/** Pictures are drawn by the four threads that also read every file: some must stay free, or all pages wait. */
const inTurn = limitConcurrency(2)

/** Longest side of a small form in pixels: a tile on a fine screen. */
const smallSide = 360

/** Makes the small form that lists show: a still picture, or a silent clip of four seconds. */
export async function makeThumbnail(
  file: string,
  found: Examined,
  work: string,
): Promise<{ Type: number; path: string } | undefined> {
  if (found.Type === mediaKinds.picture) {
    const path = join(work, 'small.webp')
    const box = { width: smallSide, height: smallSide, fit: 'inside', withoutEnlargement: found.extension !== 'svg' } as const
    const small = sharp(file, limits).timeout({ seconds: 30 }).autoOrient().resize(box).webp({ quality: 82 })
    await inTurn(() => small.toFile(path))
    return { Type: mediaKinds.picture, path }
  }
  if (found.Type !== mediaKinds.video) return undefined
  const path = join(work, 'small.mp4')
  const scale = `fps=12,scale=${smallSide}:${smallSide}:force_original_aspect_ratio=decrease:force_divisible_by=2`
  const silent = ['-t', '4', '-an', '-vf', scale, '-c:v', 'libx264', '-preset', 'veryfast', '-crf', '30', '-pix_fmt', 'yuv420p']
  await ffmpeg('-f', found.reader!, '-i', file, ...silent, '-movflags', '+faststart', path)
  return { Type: mediaKinds.video, path }
}
