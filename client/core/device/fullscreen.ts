import { common } from '../common'

/** The user may also leave full screen by key, so the state follows the document. */
document.addEventListener('fullscreenchange', () => (common.isFullscreen = document.fullscreenElement !== null))

export const toggleFullscreen = () =>
  document.fullscreenElement ? document.exitFullscreen() : document.documentElement.requestFullscreen()
