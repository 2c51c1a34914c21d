import { isDone } from '../../records/record'
import { uploadAudiospeak } from '../core/api/au'
import { nextTask } from '../core/timeSlices'
import { notifyError } from '../kit/messages'
import { decode, speechRate } from './microphone'
import { type SoundPiece, soundPieces } from './soundPieces'
import { resample, type Sound, wavHeader, wavRate, wavSamples, writeWav } from './wav'

/** The `devpid` of Mandarin. */
export const defaultLanguage = '1537'

/** Returns a sound's first channel at the rate that speech recognition expects. */
export const toSpeech = ({ rate, channels }: Sound) => resample({ rate, channels: channels.slice(0, 1) }, speechRate)

/** Decodes a sound file into its first channel at the rate that speech recognition expects. A long one is decoded in pieces. */
export async function decodeToMono(file: Blob): Promise<Sound> {
  const bytes = await file.arrayBuffer()
  const pieces = [...soundPieces(bytes)]
  // A browser may not know a piece by itself.
  const joined = pieces.length > 1 && (await decodePieces(pieces).catch(console.warn))
  // The browser resamples while it decodes, unless it is asked for the file's own rate.
  return joined || toSpeech(await decode(bytes, wavRate(bytes) ?? 48000))
}

async function decodePieces(pieces: readonly SoundPiece[]): Promise<Sound> {
  const seconds = pieces.reduce((total, piece) => total + piece.seconds, 0)
  const samples = new Float32Array(Math.round(seconds * speechRate))
  let end = 0
  let start = 0
  for (const piece of pieces) {
    // For so many samples the browser's own resampling is faster.
    const { channels } = await decode(piece.bytes.buffer, speechRate)
    const ownEnd = channels[0]!.length - Math.round(piece.secondsAfter * speechRate)
    const length = Math.round(piece.seconds * speechRate)
    const own = channels[0]!.subarray(Math.max(0, ownEnd - length), ownEnd)
    // The decoder leaves out the silence that an encoder puts before the first sample.
    if (!end) start = length - own.length
    end += length
    samples.set(own, end - own.length)
  }
  return { rate: speechRate, channels: [samples.subarray(start, end)] }
}

export const wavFile = (sound: Sound, name: string) => new File([writeWav(sound)], name, { type: 'audio/wav' })

const samplesPerTask = 2 ** 20

/** Returns the same file of a long sound, and lets the page react meanwhile. */
export async function longWavFile(sound: Sound, name: string) {
  const parts: BlobPart[] = [wavHeader(sound)]
  for (let from = 0; from < sound.channels[0]!.length; from += samplesPerTask) {
    await nextTask()
    parts.push(wavSamples({ channels: sound.channels.map((channel) => channel.subarray(from, from + samplesPerTask)) }))
  }
  return new File(parts, name, { type: 'audio/wav' })
}

/** Returns what is said in a WAV file. Shows the reason and returns undefined if the server can't tell. */
export async function speechToText(file: File, devpid: string): Promise<string | undefined> {
  const reply = await uploadAudiospeak({ devpid, file })
  return isDone(reply) ? (reply.msg ?? '') : notifyError(`语音识别失败！${reply.msg ?? ''}`)
}
