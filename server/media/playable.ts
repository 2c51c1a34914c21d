import { rename } from 'node:fs/promises'
import { Refusal, refuse } from '../http/endpoint'
import { MissingProgram, queues, run } from '../services/run'
import { type Codecs, ffmpeg, ffmpegOptions } from './ffmpeg'

/** The codecs that browsers play on every device. HEVC needs hardware that many lack. */
const playable = {
  video: /^(h264 yuvj?420p|(vp8|vp9|av1) .*)$/,
  audio: /^(aac|mp3|opus|vorbis|flac|pcm_(u8|s16le|s24le|s32le|f32le))$/,
}
const playsVideo = ({ video, pixelFormat }: Codecs) => playable.video.test(`${video} ${pixelFormat}`)
/** Some browsers record H.264 or plain samples into WebM, which others don't play. */
const fitsWebm = ({ video = 'vp8', audio = 'opus' }: Codecs) => /^(vp8|vp9|av1) (opus|vorbis)$/.test(`${video} ${audio}`)
export const isPlayable = (codecs: Codecs, demuxer: string) =>
  (!codecs.video || playsVideo(codecs)) &&
  (!codecs.audio || playable.audio.test(codecs.audio)) &&
  (demuxer !== 'matroska' || fitsWebm(codecs))

export const refuseAsUnplayable = (): never =>
  refuse('浏览器不能播放这种编码的文件，服务器没有安装 ffmpeg，无法转换，请联系管理员！')

/** Fits a video into full HD, either way up. H.264 needs even sides. */
const fitFullHd = "scale='min(iw,1920)':'min(ih,1920)':force_original_aspect_ratio=decrease:force_divisible_by=2"
/** Phones film in HDR, which looks pale unless its range of brightness is mapped to the usual one. */
const toneMapping = 'zscale=t=linear:npl=100,format=gbrpf32le,zscale=p=bt709,tonemap=hable:desat=0,zscale=t=bt709:m=bt709:r=tv'
/** HDR has the colours of BT.2020, and zscale fails on a file that doesn't say so. */
const hdrColours = 'setparams=color_primaries=bt2020:colorspace=bt2020nc'
const maxSeconds = 900

async function videoEncoding(codecs: Codecs) {
  if (codecs.video === 'h264' && playsVideo(codecs)) return ['-c:v', 'copy']
  // Not every build of ffmpeg has the filter.
  const mapsTones = codecs.isHdr && (await run('ffmpeg', ['-v', 'error', '-filters'])).includes(' zscale ')
  const filters = [fitFullHd, ...(mapsTones ? [hdrColours, toneMapping] : []), 'format=yuv420p']
  return ['-vf', filters.join(), '-c:v', 'libx264', '-preset', 'veryfast']
}

/** Replaces a video with an MP4 of H.264 and AAC, or a sound with an MP3. */
export async function makePlayable(file: string, demuxer: string, codecs: Codecs) {
  const converted = `${file}.converted`
  try {
    const encoding = codecs.video
      ? [
          '-map',
          '0:V:0',
          '-map',
          '0:a:0?',
          ...(await videoEncoding(codecs)),
          '-c:a',
          'aac',
          '-movflags',
          '+faststart',
          '-f',
          'mp4',
        ]
      : ['-map', '0:a:0', '-q:a', '2', '-f', 'mp3']
    const args = [...ffmpegOptions, '-f', demuxer, '-i', file, '-map_metadata', '-1', ...encoding, converted]
    await run('ffmpeg', args, maxSeconds, codecs.video ? queues.videos : queues.quick)
  } catch (error) {
    if (error instanceof MissingProgram) refuseAsUnplayable()
    if (error instanceof Refusal) throw error
    refuse(`浏览器不能播放这种编码（${[codecs.video, codecs.audio].filter(Boolean).join('、')}），服务器也无法转换！`)
  }
  await rename(converted, file)
}

/** Gives a WebM file the length and the index that browsers leave out when they record. Players need them to seek. */
export async function addLength(file: string) {
  const copy = `${file}.copy`
  await ffmpeg('-f', 'matroska', '-i', file, '-map', '0:V:0?', '-map', '0:a:0?', '-c', 'copy', '-f', 'webm', copy)
  await rename(copy, file)
}
