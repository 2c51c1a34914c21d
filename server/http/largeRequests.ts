import type { IncomingMessage, ServerResponse } from 'node:http'
import { endIfSilent, silence } from './silence'

interface Waiting {
  request: IncomingMessage
  receive(): void
}

/** The large requests of each user. The first is received and answered while the others wait. */
const queues = new Map<number, Waiting[]>()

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
