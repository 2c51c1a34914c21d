import { shallowReactive } from 'vue'
import type { Item } from '../../records/item'
import { type Lesson, lessonTypes } from '../../records/lesson'
import { myAudio } from '../core/audio'
import { common } from '../core/common'
import { activePane } from '../core/rootWindow'
import { playEffect, speak, stopEffects } from '../play/narration'

/** The question or answer that is being read aloud, and the fraction of its sound that has played. */
const narration = shallowReactive({ id: 0, progress: 0 })
let running = new AbortController()
let latest = Promise.resolve()

function endReading() {
  running.abort()
  narration.id = 0
}

/** Ends what is being read, and the sound effects, some of which are sentences. */
export function stopNarration() {
  endReading()
  stopEffects()
}

type Narrated = Pick<Item, 'ID' | 'Pointspeed' | 'Aufilename'>

/** The viewer of results reads at normal speed and full volume, but a fill-in question as loud as a sound effect. */
function playback() {
  const pane = activePane()
  if (pane?.myself !== 'showrecord') return {}
  return { volume: pane.pvData?.Type === lessonTypes.fillIn ? common.volumee : 100, rate: 1 }
}

async function read(record: Narrated, file: string) {
  endReading()
  const { signal } = (running = new AbortController())
  narration.id = record.ID
  // The device pauses the sound for a call, or when headphones are pulled out. Nobody resumes it, so it counts as ended.
  const endIfPaused = () => myAudio.paused && endReading()
  myAudio.addEventListener('pause', endIfPaused)
  try {
    await speak(
      { file, lead: record.Pointspeed },
      { ...playback(), signal, progress: (fraction) => (narration.progress = fraction) },
    )
  } catch (error) {
    if (!signal.aborted) throw error
  } finally {
    myAudio.removeEventListener('pause', endIfPaused)
  }
}

/** Reads a question or an answer aloud, in place of what is being read. It resolves when the sound ends or is replaced. */
export const narrate = (record: Narrated, file = record.Aufilename) => (latest = read(record, file))

/** Plays the lesson's sound for right or wrong, whatever the speed of speech, and returns whether it has one. */
export function playVerdict(lesson: Lesson, isRight: boolean) {
  const sound = isRight ? lesson.Aufilenamec : lesson.Aufilenamef
  playEffect(sound, common.volumee, 1)
  return !!sound
}

/** Resolves when the sound that is playing has ended, and every sound that replaced it. */
export async function untilSilent() {
  const awaited = latest
  await awaited
  if (latest !== awaited) await untilSilent()
}

/** Returns how far a record has been read, or undefined while it is not being read. */
export const progressOf = ({ ID }: { ID: number }) => (narration.id === ID && narration.progress) || undefined
