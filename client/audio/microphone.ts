import { requestRecordAudioPermission } from '../core/device/permissions'
import { common } from '../core/common'
import type { Sound } from './wav'

/** The sample rate in Hz. It is enough for speech, and speech recognition expects it. */
export const speechRate = 16000

/** A recorder that keeps its data to itself for so many milliseconds is taken to be recording. */
const longestSilence = 3000

/** Decodes a sound file and resamples it to `rate`. */
export async function decode(file: ArrayBuffer, rate: number): Promise<Sound> {
  const decoded = await new OfflineAudioContext(1, 1, rate).decodeAudioData(file)
  const channels = Array.from({ length: decoded.numberOfChannels }, (_, channel) => decoded.getChannelData(channel))
  return { rate: decoded.sampleRate, channels }
}

/** Requests permission and returns the microphone's stream. A refusal throws an error with a message for the user. */
async function requestStream(): Promise<MediaStream> {
  if (common.isAPP) {
    const granted = await requestRecordAudioPermission().catch((error: Error) => {
      throw new Error(`录音权限请求失败：${error.message}`)
    })
    if (!granted) throw new Error('请先允许APP使用麦克风。')
  }
  if (!isSecureContext && !navigator.mediaDevices)
    throw new Error('浏览器只允许 HTTPS 网址使用麦克风，请用 https:// 开头的网址打开。')
  try {
    return await navigator.mediaDevices.getUserMedia({ audio: { channelCount: 1 } })
  } catch {
    throw new Error('请先允许该网页使用麦克风。')
  }
}

/** Opens the microphone until `close` is called. It records from `start` to `stop`. */
export async function openMicrophone() {
  const stream = await requestStream()
  const context = new AudioContext()
  const analyser = context.createAnalyser()
  context.createMediaStreamSource(stream).connect(analyser)
  const samples = new Float32Array(analyser.fftSize)
  const recorder = new MediaRecorder(stream, { audioBitsPerSecond: 128_000 })
  const chunks: Blob[] = []
  recorder.addEventListener('dataavailable', ({ data }) => chunks.push(data))
  const next = (event: string) => new Promise((resolve) => recorder.addEventListener(event, resolve, { once: true }))
  // The recorder also stops by itself, when the microphone is unplugged.
  const stopped = next('stop')
  async function recorded() {
    const file = await new Blob(chunks).arrayBuffer()
    // WebKit may decode an empty file forever.
    if (!file.byteLength) throw new Error('The microphone has sent no sound.')
    return decode(file, speechRate)
  }

  return {
    /** Resolves once sound has really been recorded, so that the first word is not cut off. `start` comes before that. */
    async start() {
      recorder.start()
      await next('start')
      const latest = Date.now() + longestSilence
      while (recorder.state === 'recording' && !chunks.some(({ size }) => size) && Date.now() < latest) {
        const data = next('dataavailable')
        recorder.requestData()
        await data
        await new Promise((resolve) => setTimeout(resolve, 50))
      }
    },
    pause: () => recorder.pause(),
    resume: () => recorder.resume(),
    /** Returns what has been recorded so far. The recording can go on. */
    read(): Promise<Sound> {
      recorder.requestData()
      return next('dataavailable').then(recorded)
    },
    stop(): Promise<Sound> {
      if (recorder.state !== 'inactive') recorder.stop()
      return stopped.then(recorded)
    },
    /** Returns the current input level, from 0 to 1. */
    level() {
      analyser.getFloatTimeDomainData(samples)
      return Math.sqrt(Math.min(1, Math.max(...samples.map(Math.abs))))
    },
    close() {
      for (const track of stream.getTracks()) track.stop()
      if (context.state !== 'closed') void context.close()
    },
  }
}
export type Microphone = Awaited<ReturnType<typeof openMicrophone>>
