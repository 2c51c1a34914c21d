import { computed } from 'vue'
import type { Item0 } from '../../../records/item0'
import { type PlayedCue, cueAt, playedCues } from './cues'
import type { Happening, Play } from './play'
import type { ReaderState } from './state'

// When the browser blocks playback the video simply stays paused.
const play = (player: HTMLVideoElement) => void player.play().catch(() => undefined)
const playerOf = (event: Event) => event.target as HTMLVideoElement

/** Lets static elements speak at their cues while a film shows. The film waits for a sound that outlasts its cue. */
export function createFilms(state: ReaderState, happen: (happening: Happening) => void) {
  const statics = () => state.runItem?.itemvstatics ?? []
  const cues = computed(() =>
    statics()
      .filter(({ ID }) => ID === state.videoID)
      .flatMap(playedCues),
  )
  /** the cue that speaks */
  const speaking = computed(() => (state.play.aside?.does === 'cue' ? state.play.aside.cue : undefined))
  /** cues that have started since the child last paused the film or moved its position */
  let started = new Set<PlayedCue>()
  let running: HTMLVideoElement | undefined
  /** a film that was paused here, for a voice or with the page. It goes on when that is over. */
  let held: HTMLVideoElement | undefined

  function hold(player = running) {
    if (!player) return
    held = player
    player.pause()
  }
  function release() {
    const player = held
    held = undefined
    if (player?.isConnected && !player.ended) play(player)
  }

  function speakCue(cue: PlayedCue, player: HTMLVideoElement) {
    started.add(cue)
    if (!statics().some(({ ID }) => ID === cue.ID)) return
    happen({ what: 'interrupted', by: { does: 'cue', cue, from: Math.max(0, player.currentTime - cue.T1) } })
  }

  function syncToVideo(player: HTMLVideoElement) {
    state.videoTime = player.currentTime
    const cue = cueAt(cues.value, state.videoTime)
    if (!cue && !state.play.aside) state.staticID = state.videoID
    if (player.paused) return
    running = player
    if (speaking.value && state.videoTime >= speaking.value.T2) hold(player)
    else if (cue && !started.has(cue)) speakCue(cue, player)
  }

  function resetCues() {
    started = new Set()
    if (speaking.value) happen({ what: 'ended' })
  }

  /** Listeners for the video's parent. Media events don't bubble, so they listen in the capture phase. */
  const videoEvents = {
    onTimeupdateCapture: (event: Event) => syncToVideo(playerOf(event)),
    onPlayCapture(event: Event) {
      held = undefined
      syncToVideo(playerOf(event))
    },
    onPauseCapture(event: Event) {
      const player = playerOf(event)
      // It comes late, and the film may be moving again.
      if (!player.paused) return
      running = undefined
      if (held === player || player.ended) return
      resetCues()
      // The child has paused the film that the page was showing.
      if (state.play.step.does === 'films' && state.playing) happen({ what: 'silenced' })
    },
    onSeekedCapture(event: Event) {
      resetCues()
      syncToVideo(playerOf(event))
    },
  }

  /** A film moves unless the page is paused, or it waits for the voice of its cue. */
  function follow({ aside }: Play, before: Play, { what }: Happening) {
    if (what === 'entered') held = undefined
    else if (what === 'paused') hold()
    else if (what === 'played' || (before.aside?.does === 'cue' && aside?.does !== 'cue')) release()
  }

  /** An element that has a cue is visible only during that cue, or while it still speaks. */
  const isVisibleByCue = ({ ID }: Item0) =>
    !cues.value.some((cue) => cue.ID === ID) || cueAt(cues.value, state.videoTime)?.ID === ID || speaking.value?.ID === ID

  /** Makes a clicked video the one whose cues play, if it has any. */
  function changeVideoid(element: Item0) {
    if (playedCues(element).length) state.videoID = element.ID
  }

  return { videoEvents, follow, isVisibleByCue, changeVideoid }
}
