import { withSpinner } from '../core/api/http'
import { runWorker } from '../core/files/worker'
import { maxUploadBytes } from '../kit/pickFiles'
import type { Mp3Task } from './mp3Worker'
import { wavFile } from './speechSound'
import type { Sound } from './wav'

/** Returns a recording as a WAV file. Six minutes of speech, or one of music, are larger than an author may upload: they become an MP3. */
export async function fileToSave(sound: Sound): Promise<File> {
  const wav = wavFile(sound, `${Date.now()}.wav`)
  const maxBytes = maxUploadBytes()
  if (wav.size <= maxBytes) return wav
  const worker = new Worker(new URL('./mp3Worker.ts', import.meta.url), { type: 'module' })
  const task: Mp3Task = { sound, maxBytes }
  // While the line is cut, the encoder may not be there. A lesson file has room for the WAV.
  const mp3 = await withSpinner(runWorker<Blob>(worker, task)).catch(console.error)
  return mp3 ? new File([mp3], `${Date.now()}.mp3`, { type: mp3.type }) : wav
}
