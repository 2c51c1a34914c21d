import { open, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import sharp from 'sharp'
import { Missing, run } from '../services/run'
import { cleanSvg } from './svg'

/** What a medium is, as records keep it. */
export const kinds = { picture: 1, video: 2, sound: 3, package: 4 }

/** What a file is by its content. */
export interface Examined {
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
/** Longest side of a small form in pixels: a tile on a fine screen. */
const smallSide = 360
const pictureFormats: Record<string, string> = { jpeg: 'jpg', png: 'png', gif: 'gif', webp: 'webp', heif: 'avif' }
const ffmpeg = (...args: string[]) =>
  run('ffmpeg', ['-v', 'error', '-nostdin', '-y', '-protocol_whitelist', 'file,pipe', ...args])

/** How recordings begin, which reader understands them, and their extension with and without moving pictures. */
const recordings: [RegExp, string, string, string][] = [
  [/^....ftypqt/s, 'mov', 'mov', 'm4a'],
  [/^....(ftyp(?!avif|avis|heic|mif1)|moov|mdat|wide|free)/s, 'mov', 'mp4', 'm4a'],
  [/^.E\xdf\xa3.{4,60}webm/s, 'matroska', 'webm', 'webm'],
  [/^OggS/, 'ogg', 'ogg', 'ogg'],
  [/^RIFF....WAVE/s, 'wav', '', 'wav'],
  [/^(ID3|\xff[\xe2-\xe7\xf2-\xf7\xfa-\xff])/, 'mp3', '', 'mp3'],
]

/** Looks into a file. A drawing is cleaned and a bitmap becomes a PNG on the way. Answers undefined for no medium. */
export async function examine(file: string): Promise<Examined | undefined> {
  const head = await beginning(file)
  if (head.startsWith('PK\x03\x04')) return { Type: kinds.package, extension: 'zip', Width: 0, Height: 0 }
  if (/^(\xef\xbb\xbf)?\s*</.test(head)) return drawing(file)
  if (head.startsWith('BM')) {
    await writeFile(file, await ffmpeg('-f', 'bmp_pipe', '-i', file, '-f', 'image2pipe', '-c:v', 'png', '-'))
  }
  for (const [start, reader, moving, still] of recordings) if (start.test(head)) return recording(file, reader, moving, still)
  return picture(file)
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
  const facts = await sharp(file, limits)
    .metadata()
    .catch(() => undefined)
  const extension = pictureFormats[facts?.format ?? '']
  if (!facts || !extension) return undefined
  return { Type: kinds.picture, extension, Width: facts.autoOrient.width, Height: facts.autoOrient.height }
}

async function drawing(file: string): Promise<Examined | undefined> {
  const clean = cleanSvg(await readFile(file, 'utf8'))
  if (!clean) return undefined
  await writeFile(file, clean)
  const { width, height } = await sharp(Buffer.from(clean), limits).metadata()
  return { Type: kinds.picture, extension: 'svg', Width: width, Height: height }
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
/** What ffprobe tells of a recording. */
export async function probe(file: string, reader: string) {
  const wanted =
    'stream=codec_type,width,height,nb_frames,avg_frame_rate:stream_disposition=attached_pic:stream_side_data=rotation:format=duration'
  const told = await run('ffprobe', ['-v', 'error', '-f', reader, '-show_entries', wanted, '-of', 'json', file], 20)
  const { streams, format } = JSON.parse(told.toString()) as Probed
  const moving = streams.find((stream) => stream.codec_type === 'video' && !stream.disposition?.attached_pic)
  const turned = moving?.side_data_list?.some((data) => Math.abs(data.rotation ?? 0) % 180 === 90)
  const [Width = 0, Height = 0] = turned ? [moving?.height, moving?.width] : [moving?.width, moving?.height]
  const [frames = 0, seconds = 1] = (moving?.avg_frame_rate ?? '').split('/').map(Number)
  const Videolength = Number(format.duration) || 0
  const Framerate = Math.round((frames / (seconds || 1)) * 100) / 100
  const Frames = Number(moving?.nb_frames) || Math.floor(Videolength * Framerate)
  return {
    moving: !!moving,
    sounding: streams.some((s) => s.codec_type === 'audio'),
    Width,
    Height,
    Videolength,
    Framerate,
    Frames,
  }
}

async function recording(file: string, reader: string, moving: string, still: string): Promise<Examined | undefined> {
  const sound = { Type: kinds.sound, extension: still, Width: 0, Height: 0, reader }
  try {
    const facts = await probe(file, reader)
    if (!facts.moving) return facts.sounding ? sound : undefined
    return moving ? { Type: kinds.video, extension: moving, Width: facts.Width, Height: facts.Height, reader } : sound
  } catch (error) {
    // Without ffprobe a sound is known by its first bytes; a video needs its measures.
    if (!(error instanceof Missing)) return undefined
    if (still === 'mp3' || still === 'wav' || still === 'ogg') return sound
    throw error
  }
}

/** Makes the small form that lists show: a picture, or a silent clip of four seconds. */
export async function smallForm(
  file: string,
  found: Examined,
  work: string,
): Promise<{ Type: number; path: string } | undefined> {
  if (found.Type === kinds.picture) {
    const path = join(work, 'small.webp')
    const box = { width: smallSide, height: smallSide, fit: 'inside', withoutEnlargement: found.extension !== 'svg' } as const
    await sharp(file, limits).autoOrient().resize(box).webp({ quality: 82 }).toFile(path)
    return { Type: kinds.picture, path }
  }
  if (found.Type !== kinds.video) return undefined
  const path = join(work, 'small.mp4')
  const scale = `fps=12,scale=${smallSide}:${smallSide}:force_original_aspect_ratio=decrease:force_divisible_by=2`
  const silent = ['-t', '4', '-an', '-vf', scale, '-c:v', 'libx264', '-preset', 'veryfast', '-crf', '30', '-pix_fmt', 'yuv420p']
  await ffmpeg('-f', found.reader!, '-i', file, ...silent, '-movflags', '+faststart', path)
  return { Type: kinds.video, path }
}
