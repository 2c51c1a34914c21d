import type { ServerContext } from '../db/context'
import type { Endpoints } from '../http/endpoint'
import { batchEndpoints } from './batch'
import { importEndpoints } from './documentImport'
import { fileEndpoints } from './lessonFile'
import { itemEndpoints } from './items'
import { catalogueEndpoints } from './lessons'
import { resultEndpoints } from './results'
import { runEndpoints } from './runs'
import { templateEndpoints } from './templates'
import { titleEndpoints } from './titles'
import { voiceEndpoints } from './voices'

/** Everything about lessons, their pages and questions, and what belongs to them. */
export const lessonEndpoints = (context: ServerContext): Endpoints => ({
  ...catalogueEndpoints(context),
  ...itemEndpoints(context),
  ...batchEndpoints(context),
  ...fileEndpoints(context),
  ...importEndpoints(context),
  ...titleEndpoints(context),
  ...voiceEndpoints(context),
  ...templateEndpoints(context),
  ...resultEndpoints(context),
  ...runEndpoints(context),
})
