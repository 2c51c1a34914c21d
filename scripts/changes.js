import { existsSync, readdirSync, statSync } from 'node:fs'
import { join } from 'node:path'

/** Returns the given files and folders with everything in them, except the file that a build writes among its sources. */
export const pathsIn = (sources) =>
  sources
    .flatMap((source) => [
      source,
      ...(statSync(source).isDirectory() ? readdirSync(source, { recursive: true }).map((name) => join(source, name)) : []),
    ])
    .filter((path) => !path.endsWith('components.d.ts'))

/** Returns whether a file is missing, or older than something in its sources. What was deleted there counts too. */
export function isOutdated(file, sources) {
  const made = existsSync(file) ? statSync(file).mtimeMs : 0
  return pathsIn(sources).some((path) => statSync(path).mtimeMs > made)
}
