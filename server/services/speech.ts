import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { type Audioset, voiceFamilies } from '../../records/speech'
import { refuse } from '../http/endpoint'
import { inWorkFolder } from './workFolder'
import { MissingProgram, run } from './run'

/** Synthesises speech with a user's settings and returns the sound file's content. */
type Synthesizer = (dataFolder: string, text: string, settings: Audioset) => Promise<Buffer>

/** The text-to-speech service of each family of voices. */
const synthesizers: Partial<Record<number, Synthesizer>> = { [voiceFamilies.local]: speakWithEspeak }

export function speak(dataFolder: string, text: string, settings: Audioset): Promise<Buffer> {
  const synthesizer = synthesizers[settings.Who] ?? refuse('没有设置这种音色的语音合成服务！')
  return synthesizer(dataFolder, text, settings)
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
    await writeFile(script, text)
    await run('espeak-ng', ['-v', voice, ...Object.entries(espeakOptions(settings)).flat().map(String), '-f', script, '-w', wav])
    try {
      await run('ffmpeg', ['-v', 'error', '-nostdin', '-i', wav, '-b:a', '64k', mp3])
      return await readFile(mp3)
    } catch (error) {
      if (error instanceof MissingProgram) return readFile(wav)
      throw error
    }
  })
}
