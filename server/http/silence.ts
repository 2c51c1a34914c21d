import type { IncomingMessage } from 'node:http'

/** A tablet that fell asleep, or whose network is gone, doesn't end its upload. */
export const silence = { maxMs: 3 * 60_000, whileOthersWaitMs: 10_000 }

/** Ends a request whose body has stopped arriving, and so frees its memory and files. The reply may take any time. */
export function endIfSilent(request: IncomingMessage, silenceMs = silence.maxMs) {
  const { socket } = request
  if (request.complete) return
  socket.setTimeout(silenceMs)
  request.once('end', () => socket.setTimeout(0))
}
