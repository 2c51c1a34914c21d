/* oxlint-disable import/default -- Vite inlines this worker, so it also runs without the server */
import { runWorker } from '../core/files/worker'
import { inTimeSlices } from '../core/timeSlices'
import PackWorker from './packWorker?worker&inline'

type Tree = { itemvs: readonly Tree[] }

/** The JSON goes to the worker in parts of about this many characters. */
const partLength = 2 ** 20

/** Yields the JSON of a list of lessons or items, one record at a time. */
function* jsonOf(records: readonly Tree[]): Generator<string> {
  yield '['
  for (const [i, { itemvs, ...fields }] of records.entries()) {
    yield `${i ? ',' : ''}${JSON.stringify(fields).slice(0, -1)},"itemvs":`
    yield* jsonOf(itemvs)
    yield '}'
  }
  yield ']'
}

/** Returns a gzipped file of lessons or items, with their media embedded. */
export async function pack(records: readonly Tree[]) {
  const parts: Blob[] = []
  let part = ''
  for await (const text of inTimeSlices(jsonOf(records))) {
    part += text
    if (part.length < partLength) continue
    parts.push(new Blob([part]))
    part = ''
  }
  return runWorker<Blob>(new PackWorker(), [...parts, new Blob([part])])
}
