import { type Audioset, voiceFamilies } from '../../records/speech'
import type { ServerContext } from '../db/context'
import { refuse } from '../http/endpoint'
import { currentSender } from '../http/turns'
import { mandarinMarkup } from './mandarinMarkup'
import { checkSetUp, generateSpeech } from './outside'
import { MissingProgram, queues, run } from './run'
import { spendQuota } from './spendQuota'
import { writeOutNumbers } from './writeOutNumbers'

/** Converts each outside family's speed setting to a factor. The protocol has no field for pitch, volume or emotion. */
const speedFactors: Partial<Record<number, (settings: Audioset) => number>> = {
  [voiceFamilies.basic]: ({ Spd }) => (5 + Spd) / 10,
  [voiceFamilies.styled]: ({ speed }) => (15 + speed) / 20,
  [voiceFamilies.emotional]: ({ speed }) => (5 + speed) / 5,
}

/**
 * Synthesises speech with a user's settings, passes the sound file's content to `store`, and returns its result. An outside
 * voice costs the user one synthesis, unless the service or `store` fails. `lesson` is what else the text's lesson says.
 */
export async function speak<T>(
  context: ServerContext,
  text: string,
  settings: Audioset,
  store: (sound: Buffer) => Promise<T>,
  lesson = '',
) {
  if (settings.Who === voiceFamilies.local) return store(await speakWithEspeak(text, settings, lesson))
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

/**
 * Speaks with the built-in voices. The result is MP3 if ffmpeg is installed, otherwise WAV. The sound goes from program to
 * program without a file, since espeak-ng doesn't notice when a full disk cuts its file short.
 */
async function speakWithEspeak(text: string, settings: Audioset, lesson: string) {
  const [, language = 'cmn', speaker = ''] = /^([\w-]+)(\+\w+)?$/.exec(settings.voice) ?? []
  const isMandarin = language.startsWith('cmn')
  const isCantonese = language.startsWith('yue')
  // Voices of other languages name Han characters as "Chinese letter", so these are left to the same speaker's Mandarin.
  const usesMarkup = isMandarin || (!isCantonese && /\p{sc=Han}/u.test(text))
  // By itself "cmn" spells the syllables out in English.
  const voice = (usesMarkup ? 'cmn-latn-pinyin' : language) + speaker
  const options = [...Object.entries(espeakOptions(settings)).flat().map(String), ...(usesMarkup ? ['-m'] : [])]
  function prepare() {
    if (usesMarkup) return mandarinMarkup(text, isMandarin ? undefined : language, lesson)
    return isCantonese ? writeOutNumbers(text) : text
  }
  // Finding the readings of a long text takes a tenth of a second.
  const script = await currentSender().turns.take(prepare)
  const wav = await run('espeak-ng', ['-v', voice, ...options, '--stdin', '--stdout'], 60, queues.quick, script)
  // The header was written before the length was known.
  wav.writeUInt32LE(wav.length - 8, 4)
  wav.writeUInt32LE(wav.length - 44, 40)
  const toMp3 = ['-v', 'error', '-f', 'wav', '-i', 'pipe:0', '-b:a', '64k', '-f', 'mp3', 'pipe:1']
  return run('ffmpeg', toMp3, 60, queues.quick, wav).catch((error: unknown) => {
    if (error instanceof MissingProgram) return wav
    throw error
  })
}
