import { computed, shallowRef } from 'vue'
import type { Item0 } from '../../../records/item0'
import { speak } from '../../play/narration'
import type { Task } from '../../play/task'
import { type PlayedCue, cueAt, playedCues } from './cues'
import type { ReaderState } from './state'

// When the browser blocks playback the video simply stays paused.
const play = (player: HTMLVideoElement) => void player.play().catch(() => undefined)
const playerOf = (event: Event) => event.target as HTMLVideoElement

/** Lets static elements speak at their cues while a video plays. The video waits for a sound that outlasts its cue. */
export function createCuePlayback(state: ReaderState, narration: Task) {
  const statics = () => state.runItem?.itemvstatics ?? []
  const cues = computed(() =>
    statics()
      .filter(({ ID }) => ID === state.videoID)
      .flatMap(playedCues),
  )
  const speaking = shallowRef<PlayedCue>()
  /** cues that have started since the child last paused the video or moved its position */
  let started = new Set<PlayedCue>()
  /** the video waits for the cue that speaks */
  let isWaiting = false
  let running: HTMLVideoElement | undefined
  /** the video that was paused when reading stopped, since its next cue would speak again */
  let held: HTMLVideoElement | undefined

  function speakCue(cue: PlayedCue, player: HTMLVideoElement) {
    started.add(cue)
    const element = statics().find(({ ID }) => ID === cue.ID)
    if (!element) return
    narration.begin(async (signal) => {
      state.staticID = cue.ID
      speaking.value = cue
      const from = Math.max(0, player.currentTime - cue.T1)
      const progress = (fraction: number) => (state.havereadst = fraction)
      try {
        await speak({ file: element.Aufilename, lead: element.Pointspeed }, { signal, from, progress })
      } finally {
        if (speaking.value === cue) speaking.value = undefined
      }
      if (isWaiting) play(player)
    })
  }

  function syncToVideo(player: HTMLVideoElement) {
    state.videoTime = player.currentTime
    const cue = cueAt(cues.value, state.videoTime)
    if (!cue && !speaking.value) state.staticID = state.videoID
    if (player.paused) return
    running = player
    if (speaking.value && state.videoTime >= speaking.value.T2) {
      isWaiting = true
      player.pause()
    } else if (cue && !started.has(cue)) speakCue(cue, player)
  }

  function resetCues() {
    if (speaking.value) narration.stop()
    started = new Set()
  }

  /** Listeners for the video's parent. Media events don't bubble, so they listen in the capture phase. */
  const videoEvents = {
    onTimeupdateCapture: (event: Event) => syncToVideo(playerOf(event)),
    onPlayCapture(event: Event) {
      isWaiting = false
      state.videoOver = false
      syncToVideo(playerOf(event))
    },
    onPauseCapture(event: Event) {
      running = undefined
      if (!isWaiting && !playerOf(event).ended) resetCues()
    },
    onEndedCapture() {
      state.videoOver = true
    },
    onSeekedCapture(event: Event) {
      resetCues()
      syncToVideo(playerOf(event))
    },
  }

  /** Nobody waits for a video that can't be played. */
  const onErrorCapture = ({ target }: Event) => target instanceof HTMLVideoElement && videoEvents.onEndedCapture()

  function holdVideo() {
    held = running ?? held
    held?.pause()
  }
  function releaseVideo() {
    if (held?.isConnected) play(held)
    held = undefined
  }

  /** An element that has a cue is visible only during that cue, or while it still speaks. */
  const isVisibleByCue = ({ ID }: Item0) =>
    !cues.value.some((cue) => cue.ID === ID) || cueAt(cues.value, state.videoTime)?.ID === ID || speaking.value?.ID === ID

  /** Makes a clicked video the one whose cues play, if it has any. */
  function changeVideoid(element: Item0) {
    if (playedCues(element).length) state.videoID = element.ID
  }

  return { videoEvents: { ...videoEvents, onErrorCapture }, holdVideo, releaseVideo, isVisibleByCue, changeVideoid }
}
