import { requestRecordAudioPermission } from '../core/device/permissions'
import { common } from '../core/common'
import type { Sound } from './wav'

/** Samples a second: what speech needs, and what speech recognition expects. */
const speechRate = 16000

/** Samples of a sound file, brought to a rate. */
export async function decode(file: ArrayBuffer, rate: number): Promise<Sound> {
  const decoded = await new OfflineAudioContext(1, 1, rate).decodeAudioData(file)
  const channels = Array.from({ length: decoded.numberOfChannels }, (_, channel) => decoded.getChannelData(channel))
  return { rate: decoded.sampleRate, channels }
}

/** Asks for the microphone. A refusal throws the reason to be told. */
async function allowed(): Promise<MediaStream> {
  if (common.isAPP) {
    const granted = await requestRecordAudioPermission().catch((error: Error) => {
      throw new Error(`录音权限请求失败：${error.message}`)
    })
    if (!granted) throw new Error('请先允许APP使用麦克风。')
  }
  try {
    return await navigator.mediaDevices.getUserMedia({ audio: { channelCount: 1 } })
  } catch {
    throw new Error('请先允许该网页使用麦克风。')
  }
}

/** Opens the microphone until it is closed; what it hears is kept from `start` to `stop`. */
export async function openMicrophone() {
  const stream = await allowed()
  const context = new AudioContext()
  const meter = context.createAnalyser()
  context.createMediaStreamSource(stream).connect(meter)
  const samples = new Float32Array(meter.fftSize)
  const recorder = new MediaRecorder(stream, { audioBitsPerSecond: 128_000 })
  const parts: Blob[] = []
  recorder.addEventListener('dataavailable', ({ data }) => parts.push(data))

  return {
    /** Resolves once it listens: nobody should speak before. */
    start() {
      const started = new Promise((resolve) => recorder.addEventListener('start', resolve, { once: true }))
      recorder.start()
      return started
    },
    pause: () => recorder.pause(),
    resume: () => recorder.resume(),
    async stop(): Promise<Sound> {
      const stopped = new Promise((resolve) => recorder.addEventListener('stop', resolve, { once: true }))
      recorder.stop()
      await stopped
      return decode(await new Blob(parts).arrayBuffer(), speechRate)
    },
    /** how loud it sounds just now, 0 to 1 */
    level() {
      meter.getFloatTimeDomainData(samples)
      return Math.sqrt(Math.min(1, Math.max(...samples.map(Math.abs))))
    },
    close() {
      for (const track of stream.getTracks()) track.stop()
      if (context.state !== 'closed') void context.close()
    },
  }
}
export type Microphone = Awaited<ReturnType<typeof openMicrophone>>
