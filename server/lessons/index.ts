import type { ServerContext } from '../db/context'
import type { Endpoints } from '../http/endpoint'
import { batchEndpoints } from './batch'
import { documentImportEndpoints } from './documentImport'
import { lessonFileEndpoints } from './lessonFile'
import { itemEndpoints } from './items'
import { catalogueEndpoints } from './lessons'
import { resultEndpoints } from './results'
import { runEndpoints } from './runs'
import { templateEndpoints } from './templates'
import { titleEndpoints } from './titles'
import { voiceEndpoints } from './voices'

/** Returns all endpoints for lessons, their items, voice versions, templates and results. */
export const lessonEndpoints = (context: ServerContext): Endpoints => ({
  ...catalogueEndpoints(context),
  ...itemEndpoints(context),
  ...batchEndpoints(context),
  ...lessonFileEndpoints(context),
  ...documentImportEndpoints(context),
  ...titleEndpoints(context),
  ...voiceEndpoints(context),
  ...templateEndpoints(context),
  ...resultEndpoints(context),
  ...runEndpoints(context),
})
