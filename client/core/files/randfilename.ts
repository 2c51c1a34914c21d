import { common } from '../common'

/** Media that carry their content, or live in this page alone, have no other version to fetch. */
const fixed = /^(data:|blob:|$)/

const versioned = (location: string, version: string | number) => (fixed.test(location) ? location : `${location}?${version}`)

/** The location to load a stored file from: the same until `randstr` is renewed, so that it stays cached. */
export const randfilename = (location: string) => versioned(location, common.randstr)

/** The same for a file that has just changed: never from the cache. */
export const randfilename0 = (location: string) => versioned(location, Date.now())
