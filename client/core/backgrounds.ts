import { getPictures } from './api/pic'
import { common } from './common'
import { rootWindow } from './rootWindow'
import { shuffled } from './shuffle'

/** Loads the user's own backgrounds, or the home folder's where he has none, in a new random order. */
export async function loadBackgrounds() {
  const id = common.userID
  const own = id ? await getPictures({ userid: id }) : []
  const pictures = own.length ? own : await getPictures({ tid: common.homepicsysID })
  if (common.userID === id) rootWindow.pvBackground = shuffled(pictures)
}
