import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { type Audioset, voiceFamilies } from '../../records/speech'
import type { ServerContext } from '../db/context'
import { refuse } from '../http/endpoint'
import { mandarinMarkup } from './mandarinMarkup'
import { checkSetUp, generateSpeech } from './outside'
import { MissingProgram, run } from './run'
import { spendQuota } from './spendQuota'
import { inWorkFolder } from './workFolder'

/** Converts each outside family's speed setting to a factor. The protocol has no field for pitch, volume or emotion. */
const speedFactors: Partial<Record<number, (settings: Audioset) => number>> = {
  [voiceFamilies.basic]: ({ Spd }) => (5 + Spd) / 10,
  [voiceFamilies.styled]: ({ speed }) => (15 + speed) / 20,
  [voiceFamilies.emotional]: ({ speed }) => (5 + speed) / 5,
}

/**
 * Synthesises speech with a user's settings, passes the sound file's content to `store`, and returns its result. An outside
 * voice costs the user one synthesis, unless the service or `store` fails.
 */
export async function speak<T>(context: ServerContext, text: string, settings: Audioset, store: (sound: Buffer) => Promise<T>) {
  if (settings.Who === voiceFamilies.local) return store(await speakWithEspeak(context.folder, text, settings))
  const speed = speedFactors[settings.Who]?.(settings) ?? refuse('没有设置这种音色的语音合成服务！')
  const voice = (settings.Who === voiceFamilies.basic && settings.Per) || settings.voice
  checkSetUp(context, 'speech')
  return spendQuota(context, { ID: settings.Userid }, 'Yyhc', 1, async () =>
    store(await generateSpeech(context, { input: text, voice, speed })),
  )
}

/** Converts the settings (1 or 2 to 30) to espeak-ng's scales: words a minute, 0 to 99, percent. */
const espeakOptions = ({ speed, pitch, volume }: Audioset) => ({
  '-s': 80 + 8 * speed,
  '-p': 30 + 2 * pitch,
  '-a': Math.round((volume / 30) * 100),
})

/** Speaks with the built-in voices. The result is MP3 if ffmpeg is installed, otherwise WAV. */
function speakWithEspeak(dataFolder: string, text: string, settings: Audioset) {
  // By itself "cmn" spells the syllables out in English.
  const voice = /^[\w-]+(\+\w+)?$/.test(settings.voice)
    ? settings.voice.replace(/^cmn(?!-)/, 'cmn-latn-pinyin')
    : 'cmn-latn-pinyin'
  return inWorkFolder(dataFolder, async (workFolder) => {
    const [script, wav, mp3] = ['text', 'speech.wav', 'speech.mp3'].map((name) => join(workFolder, name)) as [
      string,
      string,
      string,
    ]
    const isMandarin = voice.startsWith('cmn')
    await writeFile(script, isMandarin ? mandarinMarkup(text) : text)
    const options = [...Object.entries(espeakOptions(settings)).flat().map(String), ...(isMandarin ? ['-m'] : [])]
    await run('espeak-ng', ['-v', voice, ...options, '-f', script, '-w', wav])
    try {
      await run('ffmpeg', ['-v', 'error', '-nostdin', '-i', wav, '-b:a', '64k', mp3])
      return await readFile(mp3)
    } catch (error) {
      if (error instanceof MissingProgram) return readFile(wav)
      throw error
    }
  })
}
