import type { Lesson } from '../../records/lesson'
import { randfilename } from '../core/files/randfilename'

/** How many files load at a time. */
const abreast = 10

interface Slots {
  Pictype: number
  Picfilename: string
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

/** Every file that the pages or questions of a lesson show and play, each once. */
export function mediaOf(lesson: Lesson): Media {
  const whole = new Set([lesson.Aufilenamec, lesson.Aufilenamef, lesson.Aufilenamep])
  const videos = new Set<string>()
  const take = (record: Slots) => {
    for (const [type, file] of [
      [record.Pictype, record.Picfilename],
      [record.Pictype1, record.Picfilename1],
    ] as const)
      if (type) (type === 2 ? videos : whole).add(file)
    whole.add(record.Aufilename).add(record.Aufilename0)
  }
  for (const item of lesson.itemvs ?? []) {
    take(item)
    const { itemvs, itemvstatics, itemvstars, itemvmedals, itemvhands } = item
    for (const elements of [itemvs, itemvstatics, itemvstars, itemvmedals, itemvhands]) elements?.forEach(take)
  }
  // A file that carries its content has none to fetch.
  const named = (files: Set<string>) => [...files].filter((file) => randfilename(file) !== file)
  return { whole: named(whole), videos: named(videos) }
}

const fetchWhole = async (file: string, signal: AbortSignal) => (await fetch(randfilename(file), { signal })).blob()

function fetchBeginning(file: string, signal: AbortSignal) {
  const video = document.createElement('video')
  const done = new Promise<unknown>((resolve) => {
    for (const event of ['loadeddata', 'error']) video.addEventListener(event, resolve, { once: true })
    signal.addEventListener('abort', resolve, { once: true })
  })
  Object.assign(video, { crossOrigin: 'anonymous', preload: 'auto', muted: true, src: randfilename(file) })
  return done.finally(() => {
    video.removeAttribute('src')
    video.load()
  })
}

/** Brings files into the browser's cache, and tells the percentage that is done. One that fails counts as finished. */
export async function preload({ whole, videos }: Media, signal: AbortSignal, progress: (percent: number) => void) {
  const loads = [
    ...whole.map((file) => () => fetchWhole(file, signal)),
    ...videos.map((file) => () => fetchBeginning(file, signal)),
  ]
  const waiting = loads.values()
  let finished = 0
  const worker = async () => {
    for (const load of waiting) {
      if (signal.aborted) return
      await load().catch(() => undefined)
      progress(Math.floor((++finished / loads.length) * 100))
    }
  }
  await Promise.all(Array.from({ length: abreast }, worker))
}
