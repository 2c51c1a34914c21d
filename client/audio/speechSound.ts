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

/** Decodes a sound file into its first channel at the rate that speech recognition expects. */
export async function decodeToMono(file: Blob): Promise<Sound> {
  const bytes = await file.arrayBuffer()
  // The browser resamples while it decodes, unless it is asked for the file's own rate.
  return (await decodeInPieces(bytes, speechRate, 1)) || toSpeech(await decode(bytes, wavRate(bytes) ?? 48000))
}

/** Decodes a sound file with its channels. */
export const decodeWhole = async (bytes: ArrayBuffer, rate: number) =>
  (await decodeInPieces(bytes, rate, 2)) || decode(bytes, rate)

/**
 * Decodes a long file piece by piece, and also one that was joined from files with different sample rates, of which browsers decode
 * only the first. Returns undefined for any other.
 */
async function decodeInPieces(bytes: ArrayBuffer, rate: number, maxChannels: number) {
  const pieces = [...soundPieces(bytes)]
  // A browser may not know a piece by itself.
  return pieces.length > 1 ? decodePieces(pieces, rate, maxChannels).catch(console.warn) : undefined
}

async function decodePieces(pieces: readonly SoundPiece[], rate: number, maxChannels: number): Promise<Sound> {
  const samplesIn = (seconds: number) => Math.round(seconds * rate)
  const total = pieces.reduce((samples, { seconds }) => samples + samplesIn(seconds), 0)
  const joined: Float32Array[] = []
  let end = 0
  let start = 0
  for (const piece of pieces) {
    // For so many samples the browser's own resampling is faster.
    const { channels } = await decode(piece.bytes.buffer, rate)
    const ownEnd = channels[0]!.length - samplesIn(piece.secondsAfter)
    const length = samplesIn(piece.seconds)
    const ownStart = Math.max(0, ownEnd - length)
    // The decoder leaves out the silence that an encoder puts before the first sample.
    if (!end) start = length - (ownEnd - ownStart)
    end += length
    while (joined.length < Math.min(channels.length, maxChannels)) joined.push(joined[0]?.slice() ?? new Float32Array(total))
    for (const [i, samples] of joined.entries())
      samples.set((channels[i] ?? channels[0]!).subarray(ownStart, ownEnd), end - (ownEnd - ownStart))
  }
  return { rate, channels: joined.map((samples) => samples.subarray(start, end)) }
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
