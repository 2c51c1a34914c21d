import type { ServerContext } from '../db/context'
import type { Endpoints } from '../http/endpoint'
import { folderEndpoints } from './folders'
import { pictureEndpoints } from './pictures'
import { soundEndpoints } from './sounds'
import { speechEndpoints } from './speech'
import { subtitleEndpoints } from './subtitles'
import { uploadEndpoints } from './uploads'

/** Pictures, videos and sounds: their library, their files, and what is made of them. */
export const mediaEndpoints = (context: ServerContext): Endpoints => ({
  ...folderEndpoints(context),
  ...pictureEndpoints(context),
  ...uploadEndpoints(context),
  ...soundEndpoints(context),
  ...speechEndpoints(context),
  ...subtitleEndpoints(context),
})
