/* oxlint-disable import/default -- Vite inlines this worker, so it also runs without the server */
import { runWorker } from '../core/files/worker'
import { inTimeSlices } from '../core/timeSlices'
import { describeMedia } from './objectUrls'
import type { Packed } from './packWorker'
import PackWorker from './packWorker?worker&inline'
import { withoutRepetitions } from './sharedPictures'

type Tree = { itemvs: readonly Tree[] }

/** The JSON goes to the worker in parts of about this many characters. */
const partLength = 2 ** 17

/**
 * Yields the JSON of a list of lessons or items, one record at a time. `stored` has what the file holds of some. `lineStart`
 * begins each line of the list itself.
 */
function* jsonOf(
  records: readonly Tree[],
  indent: string,
  stored: ReadonlyMap<object, object>,
  lineStart = indent && '\n',
): Generator<string> {
  const recordLine = lineStart + indent
  yield '['
  for (const [i, record] of records.entries()) {
    const { itemvs: _, ...fields } = (stored.get(record) as Tree | undefined) ?? record
    const json = JSON.stringify({ ...fields, itemvs: [] }, null, indent).replaceAll('\n', recordLine)
    yield `${i ? ',' : ''}${recordLine}${json.slice(0, json.lastIndexOf('[]'))}`
    yield* jsonOf(record.itemvs, indent, stored, recordLine + indent)
    yield `${recordLine}}`
  }
  yield records.length ? `${lineStart}]` : ']'
}

async function packNow(records: readonly Tree[], indent: string) {
  const stored = await withoutRepetitions(records)
  const parts: Blob[] = []
  let part = ''
  for await (const text of inTimeSlices(jsonOf(records, indent, stored))) {
    part += text
    if (part.length < partLength) continue
    parts.push(new Blob([part]))
    part = ''
  }
  const { file, unreadable } = await runWorker<Packed>(new PackWorker(), [...parts, new Blob([part])])
  return { file, unreadable: describeMedia(records, unreadable) }
}

/** It resolves when no file is being made. */
export let packing: Promise<unknown> = Promise.resolve()

/**
 * Returns a gzipped file of lessons or items, with their media embedded. Media that can't be read are left out, and
 * `unreadable` tells the user which ones.
 */
export function pack(records: readonly Tree[], indent = '') {
  const packed = packNow(records, indent)
  packing = Promise.allSettled([packing, packed])
  return packed
}
