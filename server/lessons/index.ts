import type { House } from '../app'
import type { Endpoints } from '../endpoint'
import { itemEndpoints } from './items'
import { catalogueEndpoints } from './lessons'

/** Everything about lessons, their pages and questions, and what belongs to them. */
export const lessonEndpoints = (house: House): Endpoints => ({ ...catalogueEndpoints(house), ...itemEndpoints(house) })
