import type { Picture } from '../../records/media'
import { form, list } from './api/http'
import { common } from './common'
import { rootWindow } from './rootWindow'
import { shuffled } from './shuffle'

const pictures = (where: Record<string, number>) => list<Picture>('pic/getpictures', form(where))

/** The user's own backgrounds, or the home folder's where he has none, in a new random order. */
export async function loadBackgrounds() {
  const id = common.userID
  const own = id ? await pictures({ userid: id }) : []
  const shown = own.length ? own : await pictures({ tid: common.homepicsysID })
  if (common.userID === id) rootWindow.pvBackground = shuffled(shown)
}
