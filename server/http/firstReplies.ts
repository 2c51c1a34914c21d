import type { IncomingMessage, ServerResponse } from 'node:http'
import { isDone, type ServerReply } from '../../records/record'
import type { ServerContext } from '../db/context'
import { bytesReceived } from './largeRequests'
import { currentSender, type Sender } from './turns'

const dayMs = 24 * 3600_000

/** The outcome of a write. What was read, such as the token of a sign-in, has no code and is never kept. */
const isOutcome = (reply: unknown): reply is ServerReply =>
  typeof reply === 'object' && reply !== null && 'code' in reply && isDone(reply as ServerReply)

/** A write: who sent it, its endpoint, and the key that the client has given it. */
interface Write {
  user: number
  endpoint: string
  key: string
}
const nameOf = ({ user, endpoint, key }: Write) => [user, endpoint, key].join()

/**
 * Keeps the reply to the write that runs now. Work in pieces calls it in the transaction that decides its outcome, so that after a
 * crash a repeat either finds the work done or does all of it.
 */
export function keepReply<Reply>(reply: Reply): Reply {
  currentSender().keepReply?.(reply)
  return reply
}

/**
 * Answers a write that arrives again with its first reply: browsers repeat a request whose connection broke, clients send one
 * again that was not answered, and people press again. Replies are kept for a day, also over a restart. Refusals are not:
 * they changed nothing, and may be another answer next time.
 */
export class FirstReplies {
  private readonly running = new Map<string, { reply: Promise<unknown>; sender: Sender }>()
  /** the latest request that brings each write, until it is answered */
  private readonly requests = new Map<string, IncomingMessage>()

  constructor(private readonly context: ServerContext) {}

  /** Notes a request that brings a write. It ends an older one that is still arriving, since its sender has given that up. */
  noteArrival(write: Write, request: IncomingMessage, reply: ServerResponse) {
    const name = nameOf(write)
    const older = this.requests.get(name)
    if (!older?.complete) older?.destroy()
    this.requests.set(name, request)
    reply.once('close', () => this.requests.get(name) === request && this.requests.delete(name))
  }

  /** Returns a number that grows while a write is arriving, and is 0 if nothing of it is there. */
  received(write: Write): number {
    const request = this.requests.get(nameOf(write))
    return request ? bytesReceived(write.user, request) : 0
  }

  /** Returns the reply to a write that is done or running, otherwise undefined. */
  find(write: Write): Promise<unknown> | undefined {
    const running = this.running.get(nameOf(write))
    if (running) {
      for (const connection of currentSender().connections) running.sender.connections.add(connection)
      return running.reply
    }
    const [stored] = this.context.tables.replies.where({ Userid: write.user, Endpoint: write.endpoint, Key: write.key })
    return stored && Promise.resolve(JSON.parse(stored.Reply))
  }

  /** Runs a write and keeps its reply, in the same transaction unless the write takes longer than one. */
  async run(write: Write, work: () => unknown): Promise<unknown> {
    const { store } = this.context
    const sender = currentSender()
    sender.keepReply = (reply) => this.keep(write, reply)
    const runAndKeep = async () => {
      // The reply is wrapped, because a transaction may not return a promise.
      const { reply } = store.transaction(() => {
        const result = work()
        if (!(result instanceof Promise)) this.keep(write, result)
        return { reply: result }
      })
      if (!(reply instanceof Promise)) return reply
      const outcome = await reply
      store.tryWrite(() => this.keep(write, outcome))
      return outcome
    }
    const name = nameOf(write)
    const reply = runAndKeep().finally(() => this.running.delete(name))
    this.running.set(name, { reply, sender })
    return reply
  }

  private keep({ user, endpoint, key }: Write, reply: unknown) {
    if (!isOutcome(reply)) return
    const { store, tables } = this.context
    const now = Date.now()
    store.db.prepare('DELETE FROM reply WHERE Cdate < ?').run(now - dayMs)
    const name = { Userid: user, Endpoint: endpoint, Key: key }
    // Work in pieces has kept it before.
    if (!tables.replies.ids(name).length) tables.replies.insert({ ...name, Reply: JSON.stringify(reply), Cdate: now })
  }
}
