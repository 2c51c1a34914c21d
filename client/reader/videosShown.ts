import { wait } from '../play/task'

/** Resolves when each video of a page has been shown to its end. One that can't be played, or has no end, isn't waited for. */
export async function videosShown(page: HTMLElement, signal: AbortSignal) {
  const videos = [...page.querySelectorAll('video')]
  await Promise.all(
    videos.map(
      (video) =>
        new Promise((resolve) => {
          if (video.readyState || video.error) resolve(undefined)
          video.addEventListener('loadedmetadata', resolve, { once: true })
          video.addEventListener('error', resolve, { once: true })
        }),
    ),
  )
  const rests = videos.map(({ duration, currentTime }) => duration - currentTime).filter(Number.isFinite)
  await wait(Math.max(0, ...rests), signal)
}
