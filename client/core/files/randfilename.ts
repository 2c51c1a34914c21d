/**
 * Returns the URL of a stored file, which is its location as it stands. A replaced file gets a new name, so no cache buster is
 * needed, and one would make the browser load again what it has preloaded.
 */
export const randfilename = (location: string) => location
export const randfilename0 = randfilename
