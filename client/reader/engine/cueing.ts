import { computed, shallowRef } from 'vue'
import type { Item0 } from '../../../records/item0'
import { speak } from '../../play/narration'
import type { Task } from '../../play/task'
import { type Cue, cueAt, cuesOf } from './cues'
import type { Reader } from './types'

// A video that the device does not let play stays as it is.
const play = (player: HTMLVideoElement) => void player.play().catch(() => undefined)
const playerOf = (event: Event) => event.target as HTMLVideoElement

/** Static elements that speak while a video plays. The video waits for one that takes longer than its stretch. */
export function cueing(reader: Reader, task: Task) {
  const { state } = reader
  const statics = () => state.runItem?.itemvstatics ?? []
  const cues = computed(() =>
    statics()
      .filter(({ ID }) => ID === state.videoID)
      .flatMap(cuesOf),
  )
  const speaking = shallowRef<Cue>()
  /** cues that have had their turn since the child last stopped or moved the video */
  let begun = new Set<Cue>()
  /** the video waits for the cue that speaks */
  let waits = false
  let running: HTMLVideoElement | undefined
  /** it was running when reading was stopped: left alone it would soon speak again */
  let held: HTMLVideoElement | undefined

  function begin(cue: Cue, player: HTMLVideoElement) {
    begun.add(cue)
    const element = statics().find(({ ID }) => ID === cue.ID)
    if (!element) return
    task.begin(async (signal) => {
      state.staticID = cue.ID
      speaking.value = cue
      const from = Math.max(0, player.currentTime - cue.T1)
      const progress = (part: number) => (state.havereadst = part)
      try {
        await speak({ file: element.Aufilename, lead: element.Pointspeed }, { signal, from, progress })
      } finally {
        if (speaking.value === cue) speaking.value = undefined
      }
      if (waits) play(player)
      else if (state.videoOver) finish()
    })
  }

  /** On a page that has nothing else to read, auto-play goes on behind the video. */
  function finish() {
    if (!state.elements.length && !speaking.value) reader.leavePage()
  }

  function follow(player: HTMLVideoElement) {
    state.videoTime = player.currentTime
    const cue = cueAt(cues.value, state.videoTime)
    if (!cue && !speaking.value) state.staticID = state.videoID
    if (player.paused) return
    running = player
    if (speaking.value && state.videoTime >= speaking.value.T2) {
      waits = true
      player.pause()
    } else if (cue && !begun.has(cue)) begin(cue, player)
  }

  function silence() {
    if (speaking.value) task.stop()
    begun = new Set()
  }

  /** For what stands around the video: events of media don't bubble, but they can be caught on their way down. */
  const videoEvents = {
    onTimeupdateCapture: (event: Event) => follow(playerOf(event)),
    onPlayCapture(event: Event) {
      waits = false
      state.videoOver = false
      follow(playerOf(event))
    },
    onPauseCapture(event: Event) {
      running = undefined
      if (!waits && !playerOf(event).ended) silence()
    },
    onEndedCapture() {
      state.videoOver = true
      finish()
    },
    onSeekedCapture(event: Event) {
      silence()
      follow(playerOf(event))
    },
  }

  function holdVideo() {
    held = running ?? held
    held?.pause()
  }
  function releaseVideo() {
    if (held?.isConnected) play(held)
    held = undefined
  }

  /** Elements that speak for a video show only then. */
  const cueShown = ({ ID }: Item0) =>
    !cues.value.some((cue) => cue.ID === ID) || cueAt(cues.value, state.videoTime)?.ID === ID || speaking.value?.ID === ID

  /** A click on another video with cues: from now on those play. */
  function changeVideoid(element: Item0) {
    if (cuesOf(element).length) state.videoID = element.ID
  }

  return { videoEvents, holdVideo, releaseVideo, cueShown, changeVideoid }
}
