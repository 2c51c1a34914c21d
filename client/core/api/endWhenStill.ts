import { type ServerReply, type UnknownWrite, unknownWrite } from '../../../records/record'

/** What the browser has passed on of a larger body may lie in the device's buffers for minutes. Only the server knows if it moves. */
const largeBodyBytes = 2 ** 16
/** A large upload would start from its beginning, so it gets this many times the silence of other requests. */
const patience = 4

/** False until the server has seen a write arrive. A proxy on the way may keep it until it is whole, which later tries allow for. */
let seesArrivals = false
const firstTriesMs = 10_000

/**
 * Ends a try when nothing has moved for `silence` milliseconds. While a large body is sent, `ask` asks the server about it.
 * Returns a function that notes progress, with the size of the body while that is sent.
 */
export function endWhenStill(ending: AbortController, silence: number, ask: () => Promise<ServerReply | undefined>) {
  let timer: ReturnType<typeof setTimeout>
  let [latest, received, isLarge] = [0, 0, false]
  ending.signal.addEventListener('abort', () => clearTimeout(timer))

  function checkLater() {
    clearTimeout(timer)
    if (!ending.signal.aborted) timer = setTimeout(check, silence)
  }
  function noteProgress(bodyBytes = 0) {
    isLarge = bodyBytes > largeBodyBytes
    latest = Date.now()
    checkLater()
  }
  async function check() {
    if (!isLarge || Date.now() >= latest + patience * silence) return ending.abort()
    const reply = await ask().catch(() => undefined)
    if (!reply) return checkLater()
    const { msg, received: now = 0 } = reply as UnknownWrite
    seesArrivals ||= now > 0
    // Its connection was dead from the beginning, as those kept from before a break are.
    const isLost = !now && (seesArrivals || silence <= firstTriesMs)
    if (isLost || msg !== unknownWrite) return ending.abort()
    if (now > received) latest = Date.now()
    received = now
    checkLater()
  }
  noteProgress()
  return noteProgress
}
