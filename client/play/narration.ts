import { playStates } from '../../records/playback'
import { isPausedByDevice, myAudio as audio } from '../core/audio'
import { common } from '../core/common'
import { randfilename } from '../core/files/randfilename'
import { stopPanes } from '../core/rootWindow'
import { wait } from './task'

/** A sound has failed when nothing of it has arrived for this long. */
const maxSilenceMs = 15_000

interface Clip {
  file: string
  /** hundredths of a second by which the reading progress leads the sound */
  lead: number
}

interface SpeakOptions {
  signal: AbortSignal
  /** receives the fraction of the clip that has played: -1 just before it starts, 0 when it is over */
  progress?: (fraction: number) => void
  /** from 0 to 100; by default that of the play settings */
  volume?: number
  /** seconds into the clip where it begins */
  from?: number
  /** the playback rate; 1 is the recorded speed */
  rate?: number
}

let finishSpeech: (() => void) | undefined
/** Ends the clip that is being spoken, as if it were over. */
export function endSpeech() {
  finishSpeech?.()
  audio.pause()
}

/**
 * Plays a clip on the shared audio element and resolves at its end; a clip that fails or never arrives counts as finished.
 * One that the device interrupts does too, and automatic play pauses with it.
 * An abort pauses the element at once, so that it is free for the next clip.
 */
export async function speak(
  { file, lead }: Clip,
  { signal, progress = () => undefined, volume = common.volume, from = 0, rate = common.voicespeed }: SpeakOptions,
) {
  signal.throwIfAborted()
  if (!file) return progress(0)
  // Nobody understands two voices at once.
  endSpeech()
  progress(-1)
  await new Promise<void>((resolve, reject) => {
    const listeners = new AbortController()
    const untilDone = { signal: listeners.signal }
    const cleanUp = () => {
      if (finishSpeech === finish) finishSpeech = undefined
      listeners.abort()
      cancelAnimationFrame(frame)
      progress(0)
    }
    const finish = () => {
      cleanUp()
      resolve()
    }
    finishSpeech = finish
    /** A sound that came after all would play into the next one. */
    const giveUp = () => {
      audio.pause()
      audio.removeAttribute('src')
      finish()
    }
    let latestProgress = performance.now()
    const noteProgress = () => (latestProgress = performance.now())
    for (const event of ['progress', 'timeupdate', 'play']) audio.addEventListener(event, noteProgress, untilDone)
    const reportProgress = () => {
      frame = requestAnimationFrame(reportProgress)
      const isMissing = !audio.paused && audio.readyState < audio.HAVE_FUTURE_DATA
      if (isMissing && performance.now() - latestProgress > maxSilenceMs) return giveUp()
      if (audio.currentTime > 0 && audio.duration) progress(Math.min(1, (audio.currentTime + lead / 100) / audio.duration))
    }
    let frame = requestAnimationFrame(reportProgress)

    audio.src = randfilename(file)
    audio.currentTime = from
    audio.volume = volume / 100
    audio.playbackRate = rate
    audio.addEventListener('ended', finish, untilDone)
    audio.addEventListener('error', finish, untilDone)
    const endIfInterrupted = () => {
      if (!isPausedByDevice()) return
      common.stay = playStates.paused
      finish()
    }
    audio.addEventListener('pause', endIfInterrupted, untilDone)
    signal.addEventListener(
      'abort',
      () => {
        cleanUp()
        audio.pause()
        reject(signal.reason)
      },
      untilDone,
    )
    audio.play().catch((error: DOMException) => {
      // A pause before playback began rejects with AbortError. That is no failure: the caller resumes or aborts.
      if (error.name !== 'AbortError' && !listeners.signal.aborted) finish()
    })
  })
}

/** The players of sound effects. There are as many as have ever played at once. */
const players = Array.from({ length: 3 }, () => new Audio())
const isPlaying = (player: HTMLAudioElement) => !player.paused && !player.error

// In Safari, sounds that no tap starts only come from elements that were loaded in a tap.
globalThis.addEventListener?.(
  'click',
  () => [audio, ...players].filter((player) => !isPlaying(player)).forEach((player) => player.load()),
  { capture: true, once: true },
)

/** Plays a sound that nothing waits for, beside the narration. `volume` is in percent. */
export function playEffect(file: string, volume = common.volumee, rate = common.voicespeed) {
  if (!file) return
  let player = players.find((each) => !isPlaying(each))
  if (!player) players.push((player = new Audio()))
  player.src = randfilename(file)
  player.volume = volume / 100
  player.playbackRate = rate
  // A sound that the browser blocks is skipped.
  player.play().catch(() => undefined)
}

/**
 * Plays the sentence that a right answer completes. A child may answer while its question is still being read; that ends then,
 * since nobody understands two voices at once.
 */
export function playAnswer(file: string) {
  if (!file) return
  endSpeech()
  playEffect(file, common.volume)
}

/** Resolves when nobody is speaking on the shared audio element. */
export async function speechOver(signal: AbortSignal) {
  while (!audio.paused && !audio.error) await wait(0.1, signal)
}

/** Resolves when nothing is heard. Sound effects are waited for ten seconds at most: one may never arrive. */
export async function soundsOver(signal: AbortSignal) {
  for (let tries = 0; players.some(isPlaying) && tries < 100; tries++) await wait(0.1, signal)
  await speechOver(signal)
}

/** Stops all sound effects. */
export const stopEffects = () => players.forEach((player) => player.pause())

const pauseMessage = 'pause'
/** Pauses the lesson that a frame of this page shows. What the child has done there stays. */
export const pauseFrame = (frame: HTMLIFrameElement) => frame.contentWindow?.postMessage(pauseMessage, location.origin)
globalThis.addEventListener?.('message', ({ data, origin }) => {
  if (data !== pauseMessage || origin !== location.origin) return
  stopPanes()
  // Exercises go on without automatic play, so they are silent until the child is back and touches something.
  const mute = (muted: boolean) => [audio, ...players].forEach((player) => (player.muted = muted))
  mute(true)
  for (const event of ['pointerdown', 'keydown']) addEventListener(event, () => mute(false), { capture: true, once: true })
})
