import { wait } from '../play/task'

/** A video has failed when nothing of it has arrived for this long. */
const maxSilenceMs = 15_000

/** Resolves when the length of a video is known, or it will not come. */
function lengthKnown(video: HTMLVideoElement): Promise<unknown> {
  return new Promise((resolve) => {
    if (video.readyState || video.error) return resolve(undefined)
    let timer = setTimeout(resolve, maxSilenceMs)
    video.addEventListener('progress', () => {
      clearTimeout(timer)
      timer = setTimeout(resolve, maxSilenceMs)
    })
    for (const event of ['loadedmetadata', 'error']) video.addEventListener(event, resolve, { once: true })
  })
}

/** Resolves when each video of a page has been shown to its end. One that can't be played, or has no end, isn't waited for. */
export async function videosShown(page: HTMLElement, signal: AbortSignal) {
  const videos = [...page.querySelectorAll('video')]
  await Promise.all(videos.map(lengthKnown))
  const rests = videos.map(({ duration, currentTime }) => duration - currentTime).filter(Number.isFinite)
  await wait(Math.max(0, ...rests), signal)
}
