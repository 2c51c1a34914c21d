import { onScopeDispose } from 'vue'
import type { Cartoon } from '../../records/cartoon'
import type { SceneSlot } from '../../records/lessonstep'
import { isPictureOrVideo, mediaKinds } from '../../records/media'
import { common } from '../core/common'
import { rootWindow } from '../core/rootWindow'
import { shuffled } from '../core/shuffle'
import type { Media } from '../play/preload'
import { useTask } from '../play/task'

const mediumOf = (scene: Cartoon, slot: SceneSlot) => ({ type: scene[`Pictype${slot}`], file: scene[`Picfilename${slot}`] })

/** Returns what stands behind a step or the popup: the user's own background, or else a slot of the running scene. */
export function backgroundOf(slot: SceneSlot) {
  const { runBackground: own, runCartoon: scene } = rootWindow
  const medium = common.showBG ? own && { type: own.Type, file: own.Filename } : scene && mediumOf(scene, slot)
  return medium?.file && isPictureOrVideo(medium.type) ? medium : undefined
}

/** Returns the files in some slots of a scene. */
export function sceneMedia(scene: Cartoon, slots: readonly SceneSlot[]): Media {
  const media = slots.map((slot) => mediumOf(scene, slot))
  const filesOf = (kind: number) => [...new Set(media.filter(({ type, file }) => type === kind && file).map(({ file }) => file))]
  return { whole: filesOf(mediaKinds.picture), videos: filesOf(mediaKinds.video) }
}

/** Returns a function that loads a screen's scenes and runs one of them at random, until the screen is left. */
export function useScenes(preload?: (scene: Cartoon, signal: AbortSignal) => Promise<unknown>) {
  const task = useTask()
  common.showBG = 0
  onScopeDispose(() => Object.assign(rootWindow, { pvCartoon: [], runCartoon: null }))

  return (request: Promise<Cartoon[]>) =>
    task.begin(async (signal) => {
      const scenes = shuffled(await request)
      signal.throwIfAborted()
      Object.assign(rootWindow, { pvCartoon: scenes, runCartoon: scenes[0] ?? null })
      if (scenes[0]) await preload?.(scenes[0], signal)
    })
}
