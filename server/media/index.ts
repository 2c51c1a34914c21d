import type { ServerContext } from '../db/context'
import type { Endpoints } from '../http/endpoint'
import { audioEndpoints } from './audios'
import { folderEndpoints } from './folders'
import { pictureEndpoints } from './pictures'
import { recognitionEndpoints } from './recognition'
import { speechEndpoints } from './speech'
import { strokeOrderEndpoints } from './strokeOrder'
import { subtitleEndpoints } from './subtitles'
import { timbreEndpoints } from './timbres'
import { compressionEndpoints } from './tools/compression'
import { drawingEndpoints } from './tools/drawing'
import { videoEditingEndpoints } from './tools/videoEditing'
import { uploadEndpoints } from './uploads'

/** The endpoints for pictures, videos and sounds: their folders, records, uploads, speech, subtitles, cloned voices and tools. */
export const mediaEndpoints = (context: ServerContext): Endpoints => ({
  ...folderEndpoints(context),
  ...pictureEndpoints(context),
  ...uploadEndpoints(context),
  ...audioEndpoints(context),
  ...speechEndpoints(context),
  ...recognitionEndpoints(context),
  ...subtitleEndpoints(context),
  ...timbreEndpoints(context),
  ...compressionEndpoints(context),
  ...drawingEndpoints(context),
  ...videoEditingEndpoints(context),
  ...strokeOrderEndpoints,
})
