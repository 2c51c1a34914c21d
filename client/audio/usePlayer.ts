import { computed, proxyRefs, ref } from 'vue'
import { speak } from '../play/narration'
import { useTask } from '../play/task'

/** Plays one sound at a time as it is, until it ends, is stopped, or its dialog goes. `lead` is that of the reading progress. */
export function usePlayer() {
  const task = useTask()
  /** the part that was heard: -1 just before the sound starts, 0 while there is none */
  const progress = ref(0)
  const play = (file: string, lead = 0) =>
    task.begin((signal) => speak({ file, lead }, { signal, rate: 1, progress: (part) => (progress.value = part) }))
  return proxyRefs({ progress, playing: computed(() => progress.value !== 0), play, stop: task.stop })
}
