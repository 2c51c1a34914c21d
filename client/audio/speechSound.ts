import { isDone } from '../../records/record'
import { uploadAudiospeak } from '../core/api/au'
import { notifyError } from '../kit/messages'
import { decode, speechRate } from './microphone'
import { resample, type Sound, wavRate, writeWav } from './wav'

/** The `devpid` of Mandarin. */
export const defaultLanguage = '1537'

/** Returns a sound's first channel at the rate that speech recognition expects. */
export const toSpeech = ({ rate, channels }: Sound) => resample({ rate, channels: channels.slice(0, 1) }, speechRate)

/** Decodes a sound file into its first channel at the rate that speech recognition expects. */
export async function decodeToMono(file: Blob): Promise<Sound> {
  const bytes = await file.arrayBuffer()
  // The browser resamples while it decodes, unless it is asked for the file's own rate.
  return toSpeech(await decode(bytes, wavRate(bytes) ?? 48000))
}

export const wavFile = (sound: Sound, name: string) => new File([writeWav(sound)], name, { type: 'audio/wav' })

/** Returns what is said in a WAV file. Shows the reason and returns undefined if the server can't tell. */
export async function speechToText(file: File, devpid: string): Promise<string | undefined> {
  const reply = await uploadAudiospeak({ devpid, file })
  return isDone(reply) ? (reply.msg ?? '') : notifyError(`语音识别失败！${reply.msg ?? ''}`)
}
