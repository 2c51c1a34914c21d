import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { type Audioset, voiceFamilies } from '../../records/speech'
import { refuse } from '../http/endpoint'
import { inWorkFolder } from './workFolder'
import { Missing, run } from './run'

/** Speaks a text with a user's settings; answers the sound as a file's content. */
type Speaker = (folder: string, text: string, settings: Audioset) => Promise<Buffer>

/** Which service speaks for a family of voices. */
const speakers: Partial<Record<number, Speaker>> = { [voiceFamilies.local]: speakHere }

export function speak(folder: string, text: string, settings: Audioset): Promise<Buffer> {
  const speaker = speakers[settings.Who] ?? refuse('没有设置这种音色的语音合成服务！')
  return speaker(folder, text, settings)
}

/** espeak-ng's own scales: words a minute, 0 to 99, percent. The settings go from 1 or 2 to 30. */
const options = ({ speed, pitch, volume }: Audioset) => ({
  '-s': 80 + 8 * speed,
  '-p': 30 + 2 * pitch,
  '-a': Math.round((volume / 30) * 100),
})

/** The voices that come with the system. Their sound is sent as MP3 where ffmpeg is there to make it. */
function speakHere(folder: string, text: string, settings: Audioset) {
  // By itself "cmn" spells the syllables out in English.
  const voice = /^[\w-]+(\+\w+)?$/.test(settings.voice)
    ? settings.voice.replace(/^cmn(?!-)/, 'cmn-latn-pinyin')
    : 'cmn-latn-pinyin'
  return inWorkFolder(folder, async (place) => {
    const [script, wav, mp3] = ['text', 'speech.wav', 'speech.mp3'].map((name) => join(place, name)) as [string, string, string]
    await writeFile(script, text)
    await run('espeak-ng', ['-v', voice, ...Object.entries(options(settings)).flat().map(String), '-f', script, '-w', wav])
    try {
      await run('ffmpeg', ['-v', 'error', '-nostdin', '-i', wav, '-b:a', '64k', mp3])
      return await readFile(mp3)
    } catch (error) {
      if (error instanceof Missing) return readFile(wav)
      throw error
    }
  })
}
