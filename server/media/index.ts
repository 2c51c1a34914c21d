import type { House } from '../house'
import type { Endpoints } from '../endpoint'
import { folderEndpoints } from './folders'
import { importEndpoints } from './imports'
import { pictureEndpoints } from './pictures'
import { soundEndpoints } from './sounds'
import { speechEndpoints } from './speech'
import { subtitleEndpoints } from './subtitles'
import { uploadEndpoints } from './uploads'

/** Pictures, videos and sounds: their library, their files, and what is made of them. */
export const mediaEndpoints = (house: House): Endpoints => ({
  ...folderEndpoints(house),
  ...pictureEndpoints(house),
  ...uploadEndpoints(house),
  ...soundEndpoints(house),
  ...speechEndpoints(house),
  ...subtitleEndpoints(house),
  ...importEndpoints(house),
})
