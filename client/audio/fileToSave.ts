import { withSpinner } from '../core/api/http'
import { runWorker } from '../core/files/worker'
import { maxUploadBytes } from '../kit/pickFiles'
import type { Mp3Task } from './mp3Worker'
import { wavFile } from './speechSound'
import { secondsOf, type Sound } from './wav'

/** A part of a file may take so many times the bytes that it took there. A song as WAV takes ten times those of its MP3. */
const maxGrowth = 2.5

/**
 * Returns a sound as a WAV file, or as an MP3 if that would be larger than an author may upload: six minutes of speech, or one of
 * music. A part of a file, which took `bytesPerSecond` there, also becomes an MP3 rather than much larger.
 */
export async function fileToSave(sound: Sound, bytesPerSecond = Infinity): Promise<File> {
  const wav = wavFile(sound, `${Date.now()}.wav`)
  const maxBytes = Math.min(maxUploadBytes(), maxGrowth * bytesPerSecond * secondsOf(sound))
  if (wav.size <= maxBytes) return wav
  const worker = new Worker(new URL('./mp3Worker.ts', import.meta.url), { type: 'module' })
  const task: Mp3Task = { sound, maxBytes }
  // While the line is cut, the encoder may not be there. A lesson file has room for the WAV.
  const mp3 = await withSpinner(runWorker<Blob>(worker, task)).catch(console.error)
  return mp3 ? new File([mp3], `${Date.now()}.mp3`, { type: mp3.type }) : wav
}
