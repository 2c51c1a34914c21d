import { elementsOf } from '../../records/item'
import type { Lesson } from '../../records/lesson'
import { mediaKinds } from '../../records/media'
import { download } from '../core/files/content'
import { isFetched, randfilename } from '../core/files/randfilename'
import { smallFormOf } from './smallForm'

/** Browsers open six connections to a server. One is left for what the person does, and no file waits for another. */
const maxParallelLoads = 5
/** The beginning of a video that takes longer is left to playing. It is asked for again if nothing of it has come. */
const maxVideoWaitMs = 30_000
const videoSilenceMs = 8000

interface Slots {
  Pictype: number
  Pictype_0: number
  Picfilename: string
  Picfilename_0: string
  Picwidth: number
  Picheight: number
  Pictype1: number
  Picfilename1: string
  Aufilename: string
  Aufilename0: string
}

/** Pictures and sounds are fetched whole; of a video, which plays while it loads, only the beginning. */
export interface Media {
  whole: string[]
  videos: string[]
}

/** Returns every media file that a lesson uses, each once. */
export function mediaOf(lesson: Lesson): Media {
  const whole = [lesson.Aufilenamec, lesson.Aufilenamef, lesson.Aufilenamep]
  const videos: string[] = []
  const collect = (record: Slots) => {
    for (const [type, file] of [
      [record.Pictype, record.Picfilename],
      [record.Pictype1, record.Picfilename1],
    ] as const)
      if (type) (type === mediaKinds.video ? videos : whole).push(file)
    whole.push(record.Aufilename, record.Aufilename0, smallFormOf(record))
  }
  for (const item of lesson.itemvs ?? []) {
    collect(item)
    elementsOf(item).forEach(collect)
  }
  // Inline files, such as data URLs, need no fetching.
  const remote = (files: string[]) => [...new Set(files.filter(isFetched))]
  return { whole: remote(whole), videos: remote(videos) }
}

function fetchBeginning(file: string, signal: AbortSignal) {
  const video = document.createElement('video')
  const done = new Promise<unknown>((resolve) => {
    for (const event of ['loadeddata', 'error']) video.addEventListener(event, resolve, { once: true })
    signal.addEventListener('abort', resolve, { once: true })
    setTimeout(resolve, maxVideoWaitMs)
  })
  const timer = setInterval(() => video.readyState === video.HAVE_NOTHING && video.load(), videoSilenceMs)
  Object.assign(video, { crossOrigin: 'anonymous', preload: 'auto', muted: true, src: randfilename(file) })
  return done.finally(() => {
    clearInterval(timer)
    video.removeAttribute('src')
    video.load()
  })
}

let foreground: Promise<unknown> | undefined
/** Loads nothing more ahead while this work runs. In a small cache it would push out the files that the work needs next. */
export const preloadAfter = (work: Promise<unknown>) => void (foreground = work.catch(() => undefined))

/** Loads files into the browser's cache and reports the percentage that is done. A file that fails counts as done. */
export async function preload({ whole, videos }: Media, signal: AbortSignal, progress: (percent: number) => void) {
  const loads = [
    // What is on the screen, or is being exported, comes first on a slow network.
    ...whole.map((file) => () => download(randfilename(file), signal, 'low')),
    ...videos.map((file) => () => fetchBeginning(file, signal)),
  ]
  const waiting = loads.values()
  let finished = 0
  const worker = async () => {
    for (const load of waiting) {
      await foreground
      if (signal.aborted) return
      await load().catch(() => undefined)
      progress(Math.floor((++finished / loads.length) * 100))
    }
  }
  await Promise.all(Array.from({ length: maxParallelLoads }, worker))
}
