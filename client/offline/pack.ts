/* oxlint-disable import/default -- Vite inlines this worker, so it also runs without the server */
import { runWorker } from '../core/files/worker'
import { inTimeSlices } from '../core/timeSlices'
import { describeMedia } from './objectUrls'
import type { Packed } from './packWorker'
import PackWorker from './packWorker?worker&inline'

type Tree = { itemvs: readonly Tree[] }

/** The JSON goes to the worker in parts of about this many characters. */
const partLength = 2 ** 20

/** Returns a function that gives what the file holds of each record in a tree. */
type Slimming<T> = (tree: T) => (record: Tree) => Tree

/**
 * Yields the JSON of a list of lessons or items, one record at a time. `slim` is called for each tree in the list. `lineStart`
 * begins each line of the list itself.
 */
function* jsonOf<T extends Tree>(
  records: readonly T[],
  indent: string,
  slim: Slimming<T>,
  lineStart = indent && '\n',
): Generator<string> {
  const recordLine = lineStart + indent
  yield '['
  for (const [i, record] of records.entries()) {
    const stored = slim(record)
    const { itemvs, ...fields } = stored(record)
    const json = JSON.stringify({ ...fields, itemvs: [] }, null, indent).replaceAll('\n', recordLine)
    yield `${i ? ',' : ''}${recordLine}${json.slice(0, json.lastIndexOf('[]'))}`
    yield* jsonOf(itemvs, indent, () => stored, recordLine + indent)
    yield `${recordLine}}`
  }
  yield records.length ? `${lineStart}]` : ']'
}

/**
 * Returns a gzipped file of lessons or items, with their media embedded. Media that can't be read are left out, and
 * `unreadable` tells the user which ones.
 */
export async function pack<T extends Tree>(records: readonly T[], indent = '', slim: Slimming<T> = () => (record) => record) {
  const parts: Blob[] = []
  let part = ''
  for await (const text of inTimeSlices(jsonOf(records, indent, slim))) {
    part += text
    if (part.length < partLength) continue
    parts.push(new Blob([part]))
    part = ''
  }
  const { file, unreadable } = await runWorker<Packed>(new PackWorker(), [...parts, new Blob([part])])
  return { file, unreadable: describeMedia(records, unreadable) }
}
