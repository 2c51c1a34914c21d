import { run } from '../services/run'

/** Runs ffmpeg without access to the network and returns its output. */
export const ffmpeg = (...args: string[]) =>
  run('ffmpeg', ['-v', 'error', '-nostdin', '-y', '-protocol_whitelist', 'file,pipe', ...args])

interface ProbeOutput {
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
const probeEntries =
  'stream=codec_type,width,height,nb_frames,avg_frame_rate:stream_disposition=attached_pic:stream_side_data=rotation:format=duration'
const maxProbeSeconds = 20

/** Returns what ffprobe finds in a video or sound: its size in pixels after rotation, its length in seconds, its frames. */
export async function probe(file: string, demuxer: string) {
  const args = ['-v', 'error', '-f', demuxer, '-show_entries', probeEntries, '-of', 'json', file]
  const { streams, format } = JSON.parse((await run('ffprobe', args, maxProbeSeconds)).toString()) as ProbeOutput
  const video = streams.find((stream) => stream.codec_type === 'video' && !stream.disposition?.attached_pic)
  const isSideways = video?.side_data_list?.some(({ rotation = 0 }) => Math.abs(rotation) % 180 === 90)
  const [Width = 0, Height = 0] = isSideways ? [video?.height, video?.width] : [video?.width, video?.height]
  const [frames = 0, seconds = 1] = (video?.avg_frame_rate ?? '').split('/').map(Number)
  const Videolength = Number(format.duration) || 0
  const Framerate = Math.round((frames / (seconds || 1)) * 100) / 100
  const Frames = Number(video?.nb_frames) || Math.floor(Videolength * Framerate)
  return { hasAudio: streams.some((stream) => stream.codec_type === 'audio'), Width, Height, Videolength, Framerate, Frames }
}
