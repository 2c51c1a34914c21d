import type { IncomingMessage, ServerResponse } from 'node:http'
import { endIfSilent, silence } from './silence'

interface Waiting {
  request: IncomingMessage
  receive(): void
}

/** The large requests of each user. The first is received and answered while the others wait. */
const queues = new Map<number, Waiting[]>()

/** Returns a number that grows while a request is received, or waits for one that is. */
export function bytesReceived(user: number, request: IncomingMessage): number {
  const queue = queues.get(user) ?? []
  const received = queue.some((waiting) => waiting.request === request) ? queue[0]!.request : request
  return received.socket.bytesRead
}

/** Waits until a large request may be received. Nobody waits for one that doesn't move. */
export async function receiveInTurn(user: number, request: IncomingMessage, reply: ServerResponse) {
  const queue = queues.get(user) ?? []
  queues.set(user, queue)
  await new Promise<void>((receive) => {
    const waiting = { request, receive }
    reply.once('close', () => {
      queue.splice(queue.indexOf(waiting), 1)
      queue[0]?.receive()
    })
    if (queue.push(waiting) === 1) receive()
    else endIfSilent(queue[0]!.request, silence.whileOthersWaitMs)
  })
  endIfSilent(request, queue.length > 1 ? silence.whileOthersWaitMs : silence.maxMs)
}
