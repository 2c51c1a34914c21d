import { run } from '../services/run'

/** With these options ffmpeg asks nothing and has no access to the network. */
export const ffmpegOptions = ['-v', 'error', '-nostdin', '-y', '-protocol_whitelist', 'file,pipe']

/** Runs ffmpeg and returns its output. */
export const ffmpeg = (...args: string[]) => run('ffmpeg', [...ffmpegOptions, ...args])

/** The codecs of a file's first video and first sound, as ffmpeg names them. */
export interface Codecs {
  video?: string
  audio?: string
  pixelFormat?: string
  isHdr: boolean
}

interface ProbeOutput {
  streams: {
    codec_type: string
    codec_name?: string
    pix_fmt?: string
    color_transfer?: string
    width?: number
    height?: number
    sample_aspect_ratio?: string
    nb_frames?: string
    avg_frame_rate?: string
    disposition?: { attached_pic: number }
    side_data_list?: { rotation?: number }[]
  }[]
  format: { duration?: string }
}
const probeEntries =
  'stream=codec_type,codec_name,pix_fmt,color_transfer,width,height,sample_aspect_ratio,nb_frames,avg_frame_rate:stream_disposition=attached_pic:stream_side_data=rotation:format=duration'
const maxProbeSeconds = 20
/** the transfer functions HLG and PQ */
const hdrTransfers = ['arib-std-b67', 'smpte2084']

/**
 * Returns a video's or sound's codecs, its size in pixels as browsers show it, its length in seconds, and its frames, as far as its
 * header tells. Browsers record into WebM without a length or a frame rate, which then are 0.
 */
export async function probe(file: string, demuxer: string) {
  const args = ['-v', 'error', '-f', demuxer, '-show_entries', probeEntries, '-of', 'json', file]
  const { streams, format } = JSON.parse((await run('ffprobe', args, maxProbeSeconds)).toString()) as ProbeOutput
  const video = streams.find((stream) => stream.codec_type === 'video' && !stream.disposition?.attached_pic)
  // A film from a DVD or an old camera is shown wider or narrower than it is stored.
  const [pixelWidth, pixelHeight] = (video?.sample_aspect_ratio ?? '').split(':').map(Number)
  const shownWidth = Math.round((video?.width ?? 0) * ((pixelWidth && pixelHeight && pixelWidth / pixelHeight) || 1))
  const isSideways = video?.side_data_list?.some(({ rotation = 0 }) => Math.abs(rotation) % 180 === 90)
  const [Width = 0, Height = 0] = isSideways ? [video?.height, shownWidth] : [shownWidth, video?.height]
  const [frames = 0, seconds = 1] = (video?.avg_frame_rate ?? '').split('/').map(Number)
  const Videolength = Number(format.duration) || 0
  const Framerate = Math.round((frames / (seconds || 1)) * 100) / 100
  const Frames = Number(video?.nb_frames) || Math.floor(Videolength * Framerate)
  const audio = streams.find((stream) => stream.codec_type === 'audio')
  const codecs: Codecs = {
    video: video && (video.codec_name ?? 'unknown'),
    audio: audio && (audio.codec_name ?? 'unknown'),
    pixelFormat: video?.pix_fmt,
    isHdr: hdrTransfers.includes(video?.color_transfer ?? ''),
  }
  return { codecs, Width, Height, Videolength, Framerate, Frames }
}

/** Like `probe`, but a video whose header lacks its length or its frames is read through to count them. */
export async function measureVideo(file: string, demuxer: string) {
  const facts = await probe(file, demuxer)
  if (!facts.codecs.video || (facts.Frames && facts.Videolength)) return facts
  const copying = ['-map', '0:V:0', '-c', 'copy', '-f', 'null', '-']
  const progress = (await ffmpeg('-progress', 'pipe:1', '-f', demuxer, '-i', file, ...copying)).toString()
  const last = (key: string) => Number(progress.match(new RegExp(`.*^${key}=(\\d+)`, 'ms'))?.[1] ?? 0)
  return { ...facts, Frames: last('frame'), Videolength: facts.Videolength || last('out_time_us') / 1e6 }
}
