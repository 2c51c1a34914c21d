import { type ServerReply, type UnknownWrite, unknownWrite } from '../../../records/record'

/** What the browser has passed on of a larger body may lie in the device's buffers for minutes. Only the server knows if it moves. */
const largeBodyBytes = 2 ** 16
/** A large upload would start from its beginning, so while the server can't be asked it gets this many times the silence. */
const patience = 4
const askAgainMs = 5000
/** Until the next question when one got no answer. */
const retryMs = 1000
/** After so many answers that nothing more has arrived, the line is there and only the connection is dead. */
const maxStillAnswers = 2

/** False until the server has seen a write arrive. A proxy on the way may keep it until it is whole, which later tries allow for. */
let seesArrivals = false
const firstTriesMs = 10_000

/**
 * Ends a try when nothing has moved for `silence` milliseconds. While a large body is sent, `ask` asks the server about it.
 * Before it, the server had received `before` bytes of an earlier try. Returns a function that notes progress, with the size of
 * the body while that is sent.
 */
export function endWhenStill(ending: AbortController, silence: number, ask: () => Promise<ServerReply | undefined>, before = 0) {
  let timer: ReturnType<typeof setTimeout>
  let [latest, received, stillAnswers, isLarge] = [0, 0, 0, false]
  ending.signal.addEventListener('abort', () => clearTimeout(timer))

  function checkLater(ms: number) {
    clearTimeout(timer)
    if (!ending.signal.aborted) timer = setTimeout(check, ms)
  }
  function noteProgress(bodyBytes = 0) {
    isLarge = bodyBytes > largeBodyBytes
    latest = Date.now()
    checkLater(isLarge && seesArrivals ? Math.min(silence, askAgainMs) : silence)
  }
  async function check() {
    if (!isLarge || Date.now() >= latest + patience * silence) return ending.abort()
    const reply = await ask().catch(() => undefined)
    if (!reply) return checkLater(retryMs)
    const { msg, received: now = 0 } = reply as UnknownWrite
    seesArrivals ||= now > 0
    // Its connection was dead from the beginning, as those kept from before a break are.
    const isLost = (!now || now === before) && (seesArrivals || silence <= firstTriesMs)
    if (isLost || msg !== unknownWrite) return ending.abort()
    // It is less when another upload of the same person has ended, for which this one has waited.
    if (now !== received) [latest, received, stillAnswers] = [Date.now(), now, 0]
    else if (now && ++stillAnswers === maxStillAnswers) return ending.abort()
    checkLater(askAgainMs)
  }
  noteProgress()
  return noteProgress
}
