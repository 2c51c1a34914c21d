import { mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { ffmpeg } from '../media/ffmpeg'

/**
 * Returns a video as a phone stores it when held upright: 160 × 90 pixels with a quarter turn, so 90 × 160 on screen. It has
 * sound and lasts 6 seconds, of which the first 2 are red, the next 3 lime and the last blue.
 */
export async function sampleVideo(): Promise<Buffer<ArrayBuffer>> {
  const folder = await mkdtemp(join(tmpdir(), 'qelvo-'))
  const [flat, upright] = [join(folder, 'flat.mp4'), join(folder, 'upright.mp4')]
  const colours = ['red:d=2', 'lime:d=3', 'blue:d=1'].map((colour, i) => `color=${colour}:s=160x90:r=10[c${i}];`).join('')
  await ffmpeg('-filter_complex', `${colours}[c0][c1][c2]concat=3,format=yuv420p;sine=d=6`, flat)
  // Newer versions of ffmpeg take the rotation as an option of the input, older ones as metadata.
  await ffmpeg('-display_rotation', '90', '-i', flat, '-c', 'copy', upright).catch(() =>
    ffmpeg('-i', flat, '-c', 'copy', '-metadata:s:v', 'rotate=90', upright),
  )
  return readFile(upright).finally(() => rm(folder, { recursive: true }))
}
