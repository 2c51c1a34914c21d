import { common } from '../common'

/** Data URLs, blob URLs and empty locations take no cache buster. */
const unversioned = /^(data:|blob:|$)/

const versioned = (location: string, version: string | number) =>
  unversioned.test(location) ? location : `${location}?${version}`

/** Returns the URL of a stored file. It stays the same, and so cached, until `randstr` is renewed. */
export const randfilename = (location: string) => versioned(location, common.randstr)

/** Returns a URL that bypasses the cache, for a file that has just changed. */
export const randfilename0 = (location: string) => versioned(location, Date.now())
