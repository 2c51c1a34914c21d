import type { ServerContext } from '../db/context'
import type { Endpoints } from '../http/endpoint'
import { audioEndpoints } from './audios'
import { folderEndpoints } from './folders'
import { pictureEndpoints } from './pictures'
import { recognitionEndpoints } from './recognition'
import { speechEndpoints } from './speech'
import { subtitleEndpoints } from './subtitles'
import { uploadEndpoints } from './uploads'

/** The endpoints for pictures, videos and sounds: their folders, records, uploads, speech and subtitles. */
export const mediaEndpoints = (context: ServerContext): Endpoints => ({
  ...folderEndpoints(context),
  ...pictureEndpoints(context),
  ...uploadEndpoints(context),
  ...audioEndpoints(context),
  ...speechEndpoints(context),
  ...recognitionEndpoints(context),
  ...subtitleEndpoints(context),
})
