import type { Picture } from '../../records/media'
import { getPictures } from './api/pic'
import { common } from './common'
import { rootWindow } from './rootWindow'
import { shuffled } from './shuffle'

/** Nobody waits for them, and every screen works without. */
const config = { background: true, silent: true } as const

async function readBackgrounds(userid: number) {
  const own = userid ? await getPictures({ userid }, config) : []
  return own.length ? own : getPictures({ tid: common.homepicsysID }, config)
}

/** Puts the backgrounds into a new random order. Each screen does so when it opens, and shows the first. */
export function shuffleBackgrounds() {
  rootWindow.pvBackground = shuffled(rootWindow.pvBackground)
}

/** Loads the user's own backgrounds, or the home folder's where he has none. */
export async function loadBackgrounds() {
  const id = common.userID
  const pictures = await readBackgrounds(id)
  if (common.userID === id) rootWindow.pvBackground = shuffled(pictures)
}

/** Brings the backgrounds up to date with the user's pictures after he has edited, added or deleted some. */
export function refreshBackgrounds(pictures: readonly Picture[]) {
  const current = ({ ID }: Picture) => pictures.find((picture) => picture.ID === ID)
  // The order is kept, so that the screen's background does not change.
  rootWindow.pvBackground = [...new Set([...rootWindow.pvBackground.flatMap((old) => current(old) ?? []), ...pictures])]
  if (!rootWindow.runBackground) return
  rootWindow.runBackground = current(rootWindow.runBackground)
  if (!rootWindow.runBackground) common.showBG = 0
}

/** Loads the backgrounds again if one of these pictures is among them: a replaced file is gone under its old name. */
export async function followReplacedBackgrounds(isReplaced: (picture: Picture) => boolean) {
  if (rootWindow.pvBackground.some(isReplaced)) refreshBackgrounds(await readBackgrounds(common.userID))
}

/** Returns what replaces the page's picture or the scene in players and designer: null for blank, undefined for nothing. */
export const chosenBackground = () => (common.showBG ? rootWindow.runBackground : undefined)

/** Returns the background of lists and home screens: the chosen one, or until there is a choice a random one. */
export const screenBackground = () =>
  rootWindow.runBackground === undefined ? rootWindow.pvBackground[0] : rootWindow.runBackground
