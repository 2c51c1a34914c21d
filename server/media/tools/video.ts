import { join } from 'node:path'
import { refuse } from '../../http/endpoint'
import { queues, run } from '../../services/run'
import { ffmpegOptions, measureVideo } from '../ffmpeg'
import { containerOf, readHeader } from '../inspect'

const maxSeconds = 1500
/** Runs ffmpeg in the queue for videos, where long work holds up no upload. */
export const slowFfmpeg = (...args: string[]) => run('ffmpeg', [...ffmpegOptions, ...args], maxSeconds, queues.videos)

/** Returns the facts of a video, and the arguments with which ffmpeg reads it. */
export async function openVideo(file: string) {
  const { demuxer } = containerOf(await readHeader(file)) ?? refuse('这个文件不是视频！')
  const facts = await measureVideo(file, demuxer)
  return { ...facts, input: ['-f', demuxer, '-i', file], hasSound: Boolean(facts.codecs.audio) }
}
export type Video = Awaited<ReturnType<typeof openVideo>>

const h264 = ['-c:v', 'libx264', '-preset', 'veryfast', '-c:a', 'aac', '-movflags', '+faststart']
const vp9 = ['-c:v', 'libvpx-vp9', '-crf', '34', '-b:v', '0', '-deadline', 'realtime', '-cpu-used', '6', '-c:a', 'libopus']
/** The encoders of each format that can be written. */
export const videoEncodings = new Map([
  ['mp4', h264],
  ['mov', h264],
  ['webm', vp9],
])

/** The encoders need even sides. */
export const even = (pixels: number) => pixels - (pixels % 2)
export const scaleTo = (width: number, height: number) => `scale=${even(width)}:${even(height)}`

/** A part of a video. Times are in seconds; without `to` it runs to the end. */
export interface Clip {
  video: Video
  from?: number
  to?: number
  /** An ffmpeg filter for its frames. All clips of one result must come out in the same size, with even sides. */
  filter: string
}

/** A shorter remainder at the end of a video may hold no frame. */
const minClipSeconds = 0.1
const secondsOf = ({ video, from = 0, to = Infinity }: Clip) => Math.min(to, video.Videolength || Infinity) - from
export const inputOf = ({ video, from = 0, to }: Omit<Clip, 'filter'>) => [
  '-ss',
  String(from),
  ...(to === undefined ? [] : ['-t', String(to - from)]),
  ...video.input,
]

interface JoinOptions {
  /** a key of `videoEncodings` */
  format?: string
  muted?: boolean
  /** a PNG file, which becomes the input after the clips for their filters to use */
  overlay?: string
}

/** Encodes clips one after another into a file in the work folder, and returns its path. Empty clips are skipped. */
export async function joinClips(allClips: Clip[], workFolder: string, { format = 'mp4', muted, overlay }: JoinOptions = {}) {
  const clips = allClips.filter((clip) => secondsOf(clip) >= minClipSeconds)
  if (!clips.length) refuse('这样处理后视频就没有内容了！')
  const hasSound = !muted && clips.some(({ video }) => video.hasSound)
  const soundOf = (clip: Clip, i: number) =>
    clip.video.hasSound
      ? `[${i}:a:0]aformat=sample_rates=48000:channel_layouts=stereo[a${i}]`
      : // The concat filter pads this moment of silence to the length of the clip.
        `anullsrc=r=48000:cl=stereo,atrim=0:${minClipSeconds}[a${i}]`
  const streams = clips.map((_, i) => (hasSound ? `[v${i}][a${i}]` : `[v${i}]`)).join('')
  const framerate = Math.min(allClips[0]!.video.Framerate || 30, 60)
  const graph = [
    // The filters count in the pixels that are shown, which are square.
    ...clips.map(({ video }, i) => `[${i}:V:0]scale=${video.Width}:${video.Height},setsar=1[s${i}]`),
    ...clips.map(({ filter }, i) => `[s${i}]${filter},setsar=1,format=yuv420p[v${i}]`),
    ...(hasSound ? clips.map(soundOf) : []),
    `${streams}concat=n=${clips.length}:v=1:a=${Number(hasSound)}[v]${hasSound ? '[a]' : ''}`,
  ]
  const result = join(workFolder, 'result')
  const inputs = [...clips.flatMap(inputOf), ...(overlay ? ['-f', 'png_pipe', '-i', overlay] : [])]
  const filtering = ['-filter_complex', graph.join(';'), '-map', '[v]', ...(hasSound ? ['-map', '[a]'] : [])]
  const encoding = ['-r', String(framerate), '-map_metadata', '-1', ...videoEncodings.get(format)!, '-f', format]
  await slowFfmpeg(...inputs, ...filtering, ...encoding, result)
  return result
}
