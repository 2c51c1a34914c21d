import { common } from '../common'

/** Data URLs, blob URLs and empty locations are not fetched. */
export const isFetched = (location: string) => !/^(data:|blob:|$)/.test(location)

/**
 * Returns the URL of a stored file. A replaced file gets a new name, so the URL has no cache buster, which would make the
 * browser load again what it has preloaded, unless the user has asked to fetch everything anew (刷新).
 */
export const randfilename = (location: string) =>
  common.randstr && isFetched(location) ? `${location}?${common.randstr}` : location
