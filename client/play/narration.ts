import { myAudio as audio } from '../core/audio'
import { common } from '../core/common'
import { randfilename } from '../core/randfilename'
import { wait } from './task'

export interface Clip {
  file: string
  /** hundredths of a second by which the reading progress leads the sound */
  lead: number
}

/** A sound that nobody waits for. */
export function playEffect(file: string, volume = common.volumee, rate = 1) {
  if (!file) return
  const effect = new Audio(randfilename(file))
  effect.volume = volume / 100
  effect.playbackRate = rate
  effect.play().catch(() => {
    // A sound that the device refuses is left out.
  })
}

/** Ends when the sound has ended, or cannot be played: media that fail count as finished. */
function ended(signal: AbortSignal): Promise<void> {
  return new Promise((resolve, reject) => {
    const over = new AbortController()
    const { signal: listening } = over
    const finish = () => {
      over.abort()
      resolve()
    }
    audio.addEventListener('ended', finish, { signal: listening })
    audio.addEventListener('error', finish, { signal: listening })
    signal.addEventListener(
      'abort',
      () => {
        over.abort()
        reject(signal.reason)
      },
      { signal: listening },
    )
    audio.play().catch((error: DOMException) => {
      // Another sound has taken the player: its own task says what follows.
      if (error.name !== 'AbortError') finish()
    })
  })
}

/**
 * Speaks a clip on the shared player. `progress` is told the part of the clip that is spoken, from the sound's own
 * time: -1 just before it starts, 0 when it is over.
 */
export async function speak(
  { file, lead }: Clip,
  { signal, progress, silent = false }: { signal: AbortSignal; progress: (part: number) => void; silent?: boolean },
) {
  audio.pause()
  if (!file) return progress(0)
  audio.src = randfilename(file)
  audio.volume = silent ? 0 : common.volume / 100
  audio.playbackRate = common.voicespeed
  progress(-1)
  let frame = 0
  const follow = () => {
    if (audio.currentTime > 0 && audio.duration) progress(Math.min(1, (audio.currentTime + lead / 100) / audio.duration))
    frame = requestAnimationFrame(follow)
  }
  try {
    await wait(lead / 100, signal)
    follow()
    await ended(signal)
  } finally {
    cancelAnimationFrame(frame)
    if (signal.aborted) audio.pause()
    progress(0)
  }
}
