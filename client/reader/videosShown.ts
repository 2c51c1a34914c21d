import { wait } from '../play/task'

/** A video has failed when nothing of it has arrived for this long. */
const maxSilenceMs = 15_000

const videosOn = (page: HTMLElement) => [...page.querySelectorAll('video')]

/** Films begin with their page. One that is repeated still has them, at their ends or paused. */
export function beginFilms(page: HTMLElement) {
  for (const video of videosOn(page)) if (video.paused) video.play().catch(() => undefined)
}

/** Resolves with one of these events, or when nothing of the video has arrived for too long. */
function untilEvent(video: HTMLVideoElement, ...events: (keyof HTMLMediaElementEventMap)[]): Promise<unknown> {
  return new Promise((resolve) => {
    let timer = setTimeout(resolve, maxSilenceMs)
    for (const sign of ['progress', 'timeupdate'])
      video.addEventListener(sign, () => {
        clearTimeout(timer)
        timer = setTimeout(resolve, maxSilenceMs)
      })
    for (const event of events) video.addEventListener(event, resolve, { once: true })
  })
}

/** Shows a film to its end. One that has failed, or that the browser doesn't play, isn't waited for. */
async function showToEnd(video: HTMLVideoElement) {
  if (video.error || (video.ended && !video.seeking)) return
  if (
    video.paused &&
    !(await video.play().then(
      () => true,
      () => false,
    ))
  )
    return
  await untilEvent(video, 'ended', 'error')
}

/** Returns the seconds that a video still has. It is 0 for one that can't be played, or has no end. */
async function restOf(video: HTMLVideoElement) {
  if (!video.readyState && !video.error) await untilEvent(video, 'loadedmetadata', 'error')
  const rest = video.duration - video.currentTime
  return Number.isFinite(rest) ? Math.max(0, rest) : 0
}

/**
 * Resolves when each video of a page has been shown to its end. Those that repeat decorate the page, and are waited for only where
 * nothing was read.
 */
export async function videosShown(page: HTMLElement, signal: AbortSignal, hasRead: boolean) {
  const videos = videosOn(page)
  const [decorations, films] = [videos.filter(({ loop }) => loop), videos.filter(({ loop }) => !loop)]
  const showDecoration = async (video: HTMLVideoElement) => wait(await restOf(video), signal)
  await Promise.all([...films.map(showToEnd), ...(hasRead ? [] : decorations.map(showDecoration))])
}
