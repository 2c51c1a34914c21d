import { common } from '../common'

/** The user may also leave full screen by key, so the document is what counts. */
document.addEventListener('fullscreenchange', () => (common.isFullscreen = document.fullscreenElement !== null))

export const toggleFullscreen = () =>
  document.fullscreenElement ? document.exitFullscreen() : document.documentElement.requestFullscreen()
