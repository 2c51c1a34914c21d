import type { House } from '../house'
import type { Endpoints } from '../endpoint'
import { batchEndpoints } from './batch'
import { fileEndpoints } from './files'
import { itemEndpoints } from './items'
import { catalogueEndpoints } from './lessons'
import { resultEndpoints } from './results'
import { runEndpoints } from './runs'
import { templateEndpoints } from './templates'
import { titleEndpoints } from './titles'
import { voiceEndpoints } from './voices'

/** Everything about lessons, their pages and questions, and what belongs to them. */
export const lessonEndpoints = (house: House): Endpoints => ({
  ...catalogueEndpoints(house),
  ...itemEndpoints(house),
  ...batchEndpoints(house),
  ...fileEndpoints(house),
  ...titleEndpoints(house),
  ...voiceEndpoints(house),
  ...templateEndpoints(house),
  ...resultEndpoints(house),
  ...runEndpoints(house),
})
