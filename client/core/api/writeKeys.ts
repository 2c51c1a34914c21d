import type { EndpointName } from '../../../records/endpoints'

/** The content of a form as it was sent. Objects and forms may change afterwards. */
type Content = string | [name: string, value: FormDataEntryValue][]

/** A write that was sent, with the key by which the server knows it again. */
export interface Write {
  caller: number
  endpoint: EndpointName
  content: Content
  key: string
  /** it was sent before, so the server may have carried it out */
  isRepeated: boolean
}

/** The writes and steps that got no answer, the oldest first. */
const unanswered: Write[] = []
const maxUnanswered = 50

const contentOf = (body: unknown, query: unknown): Content =>
  body instanceof FormData ? [['', JSON.stringify(query) ?? ''], ...body.entries()] : JSON.stringify([body, query])

/** `crypto.randomUUID` exists only on HTTPS pages. */
export const newKey = () => Array.from(crypto.getRandomValues(new Uint32Array(4)), (part) => part.toString(36)).join('-')

const sliceBytes = 2 ** 20

/** Compares bytes and not names: recordings and drawings get theirs from the clock. */
async function isSameFile(a: Blob, b: Blob): Promise<boolean> {
  if (a === b) return true
  if (a.size !== b.size) return false
  for (let at = 0; at < a.size; at += sliceBytes) {
    const [left, right] = await Promise.all([a, b].map(async (file) => file.slice(at, at + sliceBytes).arrayBuffer()))
    const bytes = new Uint8Array(right!)
    if (!new Uint8Array(left!).every((byte, i) => byte === bytes[i])) return false
  }
  return true
}

async function isSame(a: Content, b: Content): Promise<boolean> {
  if (typeof a === 'string' || typeof b === 'string') return a === b
  if (a.length !== b.length) return false
  for (const [i, [name, value]] of a.entries()) {
    const [otherName, other] = b[i]!
    if (name !== otherName) return false
    const isEqual = value instanceof Blob && other instanceof Blob ? await isSameFile(value, other) : value === other
    if (!isEqual) return false
  }
  return true
}

/** The step under way, and how often it has written to each endpoint. The person waits for it, so nobody else writes meanwhile. */
let step: { write: Write; counts: Map<EndpointName, number> } | undefined

async function runStep<T>(caller: number, endpoint: EndpointName, content: FormData, work: () => Promise<T>) {
  const write = await beginWrite(caller, endpoint, content, 'step')
  step = { write, counts: new Map() }
  try {
    return await work()
  } catch (error) {
    keepUnanswered(write)
    throw error
  } finally {
    step = undefined
  }
}

let lastStep: Promise<unknown> = Promise.resolve()

/**
 * Runs the writes of a step. After a failure, a step with the same content gets the same keys. One that was left ends with its next
 * request, and whoever repeats it sooner waits for that.
 */
export function withStepKeys<T>(...step: Parameters<typeof runStep<T>>): Promise<T> {
  const run = () => runStep(...step)
  const running = lastStep.then(run, run)
  lastStep = running
  return running
}

function nextOfStep(endpoint: EndpointName, { write, counts }: NonNullable<typeof step>): Write {
  const count = (counts.get(endpoint) ?? 0) + 1
  counts.set(endpoint, count)
  // Its own content doesn't matter: the step is repeated as a whole.
  return { ...write, endpoint, content: '', key: `${write.key}-${count}` }
}

/**
 * Returns the write with its key. The same content gets the key of the write that was not answered, so that pressing a button
 * again is safe, and no form needs to know of keys.
 */
export async function beginWrite(
  caller: number,
  endpoint: EndpointName,
  body: unknown,
  query: unknown,
  inBackground = false,
): Promise<Write> {
  if (step && !inBackground) return nextOfStep(endpoint, step)
  const content = contentOf(body, query)
  for (const write of unanswered.filter((write) => write.caller === caller && write.endpoint === endpoint)) {
    // A file that has changed on the disk can't be read any more.
    const isRepeated = await isSame(write.content, content).catch(() => false)
    // Another one may have taken it meanwhile.
    if (isRepeated && unanswered.includes(write)) {
      unanswered.splice(unanswered.indexOf(write), 1)
      return { ...write, isRepeated }
    }
  }
  return { caller, endpoint, content, key: newKey(), isRepeated: false }
}

export function keepUnanswered(write: Write) {
  unanswered.push(write)
  if (unanswered.length > maxUnanswered) unanswered.shift()
}

/**
 * Forgets what a write that was answered has overtaken: who moves a picture to the left, to the right and to the left again
 * means three moves. Saves in the background overtake only their like.
 */
export function forgetOvertaken({ caller, endpoint }: Write, inBackground: boolean) {
  const left = unanswered.filter((write) => write.caller !== caller || (inBackground && write.endpoint !== endpoint))
  unanswered.splice(0, Infinity, ...left)
}
