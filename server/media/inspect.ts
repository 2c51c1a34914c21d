import { open, readFile, stat, writeFile } from 'node:fs/promises'
import sharp from 'sharp'
import { type FileKind, mediaKinds } from '../../records/media'
import { refuse } from '../http/endpoint'
import { MissingProgram } from '../services/run'
import { ffmpeg, measureVideo, probe } from './ffmpeg'
import { addLength, isPlayable, makePlayable, refuseAsUnplayable } from './playable'
import { sanitizeSvg } from './svg'

/** What a file is, judged by its content and never by its name. */
export interface FileInfo {
  Type: FileKind
  extension: string
  /** pixels, after rotation */
  Width: number
  Height: number
  /** ffmpeg must read a video with this demuxer, so that no file can make it open another one. */
  demuxer?: string
}

/** Larger pictures would fill the memory; phones take up to 108 million pixels. */
export const sharpLimits = { limitInputPixels: 120e6, failOn: 'truncated' } as const
const pictureExtensions: Record<string, string> = { jpeg: 'jpg', png: 'png', gif: 'gif', webp: 'webp', heif: 'avif' }

/** A file format for video and sound, known by its first bytes. One that holds only sound has no video extension. */
interface Container {
  signature: RegExp
  demuxer: string
  videoExtension?: string
  soundExtension: string
}
const containers: Container[] = [
  { signature: /^....ftypqt/s, demuxer: 'mov', videoExtension: 'mov', soundExtension: 'm4a' },
  {
    signature: /^....(ftyp(?!avif|avis|mif1)|moov|mdat|wide|free)/s,
    demuxer: 'mov',
    videoExtension: 'mp4',
    soundExtension: 'm4a',
  },
  // Chromium records H.264 into Matroska, under the name of WebM.
  { signature: /^.E\xdf\xa3.{4,60}(webm|matroska)/s, demuxer: 'matroska', videoExtension: 'webm', soundExtension: 'webm' },
  { signature: /^OggS/, demuxer: 'ogg', videoExtension: 'ogg', soundExtension: 'ogg' },
  { signature: /^RIFF....WAVE/s, demuxer: 'wav', soundExtension: 'wav' },
  { signature: /^(ID3|\xff[\xe2-\xe7\xf2-\xf7\xfa-\xff])/, demuxer: 'mp3', soundExtension: 'mp3' },
]
/** Matches HEIC among the brands at the start of a file. sharp has no decoder for it. */
const heicSignature = /^....ftyp(....){0,8}hei[cxms]/s
/** The sounds that browsers can't play, as far as their headers tell. */
const unplayableSoundSignatures = [
  // WAV that is not PCM. An extensible header (FFFE) names the format 24 bytes later.
  // oxlint-disable-next-line no-control-regex -- these are the bytes of headers
  /^RIFF....WAVE.*?fmt ....(?!(\xfe\xff.{22})?[\x01\x03]\0)/s,
  // WAV with samples of 64 bits
  /^RIFF....WAVE.*?fmt .{18}\x40/s,
  /^OggS(?!.{24,60}(vorbis|OpusHead|FLAC))/s,
  // MPEG audio of layer I or II
  /^\xff[\xe4-\xe7\xf4-\xf7\xfc-\xff]/,
]
export const containerOf = (header: string) => containers.find(({ signature }) => signature.test(header))

/**
 * Returns what a file is, or undefined if it is no media file. It may rewrite the file: an SVG is sanitized, a BMP
 * becomes a PNG, and a video or sound that browsers can't play is converted.
 */
export async function inspectFile(file: string): Promise<FileInfo | undefined> {
  const header = await readHeader(file)
  if (header.startsWith('PK\x03\x04')) return { Type: mediaKinds.package, extension: 'zip', Width: 0, Height: 0 }
  if (/^(\xef\xbb\xbf|\xff\xfe|\xfe\xff\0)?\s*</.test(header)) return inspectSvg(file)
  if (heicSignature.test(header)) refuse('浏览器不能显示 HEIC 照片，请换成JPG或PNG格式！')
  const container = containerOf(header)
  if (container) return inspectContainer(file, container, header)
  if (!header.startsWith('BM')) return inspectPicture(file)
  const png = await ffmpeg('-f', 'bmp_pipe', '-i', file, '-f', 'image2pipe', '-c:v', 'png', '-').catch(ignoreUnreadable)
  if (png) await writeFile(file, png)
  return png && inspectPicture(file)
}

/** A file that can't be decoded is simply no media file, but a missing program has to be reported. */
export function ignoreUnreadable(error: unknown): undefined {
  if (error instanceof MissingProgram) throw error
}

/** Returns the first bytes of a file, one character for each. */
export async function readHeader(file: string) {
  const handle = await open(file)
  try {
    const { buffer, bytesRead } = await handle.read(Buffer.alloc(512), 0, 512, 0)
    return buffer.toString('latin1', 0, bytesRead)
  } finally {
    await handle.close()
  }
}

async function inspectPicture(file: string): Promise<FileInfo | undefined> {
  const metadata = await sharp(file, sharpLimits).metadata().catch(ignoreUnreadable)
  const extension = pictureExtensions[metadata?.format ?? '']
  return metadata && extension
    ? { Type: mediaKinds.picture, extension, Width: metadata.autoOrient.width, Height: metadata.autoOrient.height }
    : undefined
}

/** Decodes UTF-16 with a byte order mark or UTF-8, and falls back to GB 18030, which older files use. */
function decode(bytes: Buffer): string {
  const encoding =
    bytes[0] === 0xff && bytes[1] === 0xfe ? 'utf-16le' : bytes[0] === 0xfe && bytes[1] === 0xff ? 'utf-16be' : 'utf-8'
  try {
    return new TextDecoder(encoding, { fatal: true }).decode(bytes)
  } catch {
    return new TextDecoder('gb18030').decode(bytes)
  }
}

/** SVGs and subtitles are read into memory whole, and the limit for uploads doesn't cover those inside lesson files. */
const maxTextBytes = 10 * 2 ** 20

export async function readTextFile(file: string): Promise<string> {
  if ((await stat(file)).size > maxTextBytes) refuse('上传文件格式错误！')
  return decode(await readFile(file))
}

async function inspectSvg(file: string): Promise<FileInfo | undefined> {
  const svg = sanitizeSvg(await readTextFile(file))
  if (!svg) return undefined
  await writeFile(file, svg)
  const metadata = await sharp(Buffer.from(svg), sharpLimits).metadata().catch(ignoreUnreadable)
  return metadata && { Type: mediaKinds.picture, extension: 'svg', Width: metadata.width, Height: metadata.height }
}

async function inspectContainer(file: string, container: Container, header: string): Promise<FileInfo | undefined> {
  const { demuxer, videoExtension, soundExtension } = container
  const sound = { Type: mediaKinds.sound, extension: soundExtension, Width: 0, Height: 0 }
  let probed
  try {
    probed = await probe(file, demuxer)
  } catch (error) {
    if (!(error instanceof MissingProgram)) return undefined
    // Without ffprobe a sound is judged by its header; a video is not, because its size is needed.
    if (videoExtension && soundExtension !== 'ogg') throw error
    return unplayableSoundSignatures.some((signature) => signature.test(header)) ? refuseAsUnplayable() : sound
  }
  const { Width, Height } = probed
  const isVideo = Width && videoExtension
  const codecs = isVideo ? probed.codecs : { ...probed.codecs, video: undefined }
  if (!isVideo && !codecs.audio) return undefined
  if (!isPlayable(codecs, demuxer)) {
    await makePlayable(file, demuxer, codecs)
    return inspectFile(file)
  }
  if (demuxer === 'matroska' && !probed.Videolength) await addLength(file).catch(ignoreUnreadable)
  return isVideo ? { Type: mediaKinds.video, extension: videoExtension, Width, Height, demuxer } : sound
}

/** Returns the size of a stored picture or video, and a video's length and frames. */
export async function measure(file: string) {
  const container = containerOf(await readHeader(file))
  if (container) {
    const { codecs: _, ...measures } = await measureVideo(file, container.demuxer)
    const { Frames, Videolength } = measures
    return { ...measures, Framerate: measures.Framerate || Math.round(Frames / (Videolength || 1)) }
  }
  const { autoOrient } = await sharp(file, sharpLimits).metadata()
  return { Width: autoOrient.width, Height: autoOrient.height, Videolength: 0, Framerate: 0, Frames: 0 }
}
