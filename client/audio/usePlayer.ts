import { computed, proxyRefs, ref } from 'vue'
import { holdAudio, myAudio } from '../core/audio'
import { speak } from '../play/narration'
import { useTask } from '../play/task'

/**
 * Plays one sound at a time at normal speed, until it ends, is stopped, or its component is unmounted. `lead` is how far the
 * reading progress runs ahead, in hundredths of a second.
 */
export function usePlayer() {
  const task = useTask()
  /** The fraction played: -1 just before the sound starts, 0 while nothing plays. */
  const progress = ref(0)
  const isHeld = ref(false)
  function play(file: string, lead = 0) {
    isHeld.value = false
    return task.begin((signal) => speak({ file, lead }, { signal, rate: 1, progress: (fraction) => (progress.value = fraction) }))
  }
  function pause() {
    isHeld.value = true
    holdAudio()
  }
  function resume() {
    isHeld.value = false
    return myAudio.play()
  }
  const playing = computed(() => progress.value !== 0)
  return proxyRefs({
    progress,
    playing,
    paused: computed(() => playing.value && isHeld.value),
    play,
    pause,
    resume,
    stop: task.stop,
  })
}
