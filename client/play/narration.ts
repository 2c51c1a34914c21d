import { myAudio as audio } from '../core/audio'
import { common } from '../core/common'
import { randfilename } from '../core/files/randfilename'

interface Clip {
  file: string
  /** hundredths of a second by which the reading progress leads the sound */
  lead: number
}

interface Speaking {
  signal: AbortSignal
  /** is told the part of the clip that is spoken: -1 just before it starts, 0 when it is over */
  progress: (part: number) => void
  /** volume 0: the child reads along */
  silent?: boolean
  /** seconds into the clip where it begins */
  from?: number
  /** 1: as it was recorded */
  rate?: number
}

/**
 * Speaks a clip on the shared player, to its end: media that fail count as finished. Where the signal ends it, the
 * player is silent at once, ready for whatever begins next.
 */
export async function speak(
  { file, lead }: Clip,
  { signal, progress, silent = false, from = 0, rate = common.voicespeed }: Speaking,
) {
  signal.throwIfAborted()
  audio.pause()
  progress(file ? -1 : 0)
  if (!file) return
  await new Promise<void>((resolve, reject) => {
    const over = new AbortController()
    const once = { signal: over.signal }
    const end = () => {
      over.abort()
      cancelAnimationFrame(frame)
      progress(0)
    }
    const finish = () => {
      end()
      resolve()
    }
    const follow = () => {
      frame = requestAnimationFrame(follow)
      if (audio.currentTime > 0 && audio.duration) progress(Math.min(1, (audio.currentTime + lead / 100) / audio.duration))
    }
    let frame = requestAnimationFrame(follow)

    audio.src = randfilename(file)
    audio.currentTime = from
    audio.volume = silent ? 0 : common.volume / 100
    audio.playbackRate = rate
    audio.addEventListener('ended', finish, once)
    audio.addEventListener('error', finish, once)
    signal.addEventListener(
      'abort',
      () => {
        end()
        audio.pause()
        reject(signal.reason)
      },
      once,
    )
    audio.play().catch((error: DOMException) => {
      // A pause that came before the sound is no failure: whoever pressed it goes on or ends it.
      if (error.name !== 'AbortError' && !over.signal.aborted) finish()
    })
  })
}

/** Sounds that nobody waits for. */
const effects = new Set<HTMLAudioElement>()

export function playEffect(file: string, volume = common.volumee, rate = 1) {
  if (!file) return
  const effect = new Audio(randfilename(file))
  const over = () => void effects.delete(effect)
  effect.volume = volume / 100
  effect.playbackRate = rate
  effect.addEventListener('ended', over)
  effects.add(effect)
  // A sound that the device refuses is left out.
  effect.play().catch(over)
}

/** Ends the sounds that nobody waits for. */
export function hush() {
  for (const effect of effects) effect.pause()
  effects.clear()
}
