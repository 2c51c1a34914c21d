import { createMp3Encoder } from 'wasm-media-encoders'
import type { Sound } from './wav'

/** What the worker is given: a sound, and the size that the file must keep to. */
export interface Mp3Task {
  sound: Sound
  maxBytes: number
}

/** in kbit/s; speech bears the lowest */
const bitrates = [128, 96, 64, 48, 32] as const
/** More is not heard. */
const enoughForChannel = 64

/** Chooses the best bitrate with which the sound fits. */
const bitrateFor = ({ rate, channels }: Sound, maxBytes: number) =>
  bitrates.find((kbits) => {
    const bytes = (kbits * 125 * channels[0]!.length) / rate
    return kbits <= enoughForChannel * channels.length && bytes < 0.99 * maxBytes
  }) ?? 32

async function encode({ sound, maxBytes }: Mp3Task) {
  const { rate } = sound
  const channels = sound.channels.slice(0, 2)
  const encoder = await createMp3Encoder()
  const bitrate = bitrateFor({ rate, channels }, maxBytes)
  encoder.configure({ sampleRate: rate, channels: channels.length as 1 | 2, bitrate })
  // The encoder reuses the memory in which it returns a part, so each one is copied.
  const parts: Uint8Array<ArrayBuffer>[] = []
  for (let at = 0; at < channels[0]!.length; at += rate)
    parts.push(new Uint8Array(encoder.encode(channels.map((samples) => samples.subarray(at, at + rate)))))
  parts.push(new Uint8Array(encoder.finalize()))
  postMessage(new Blob(parts, { type: 'audio/mpeg' }))
}

// `reportError` turns a rejection into the worker's error event, which the page listens to.
addEventListener('message', ({ data }: MessageEvent<Mp3Task>) => encode(data).catch(reportError))
