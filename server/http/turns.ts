import { AsyncLocalStorage } from 'node:async_hooks'
import type { ServerResponse } from 'node:http'
import type { Store } from '../db/store'

/*
 * Everybody's requests share one thread. Long work is therefore done in pieces of some ten milliseconds. Each person has one piece
 * at a time, and between two of his all others are served.
 */

/** Whoever has held the thread for longer than this rests as long before his next piece. */
const longPieceMilliseconds = 40
/** A piece of long work is about this long. Shorter ones would spend more time on storing than on working. */
const pieceMilliseconds = 30

class Turns {
  private readonly waiting: (() => void)[] = []
  private isFree = true

  /** Runs a piece of work when it is its turn. What the piece does after its first `await` doesn't count. */
  async take<T>(work: () => T) {
    if (!this.isFree) await new Promise<void>((resume) => this.waiting.push(resume))
    this.isFree = false
    const start = performance.now()
    try {
      return work()
    } finally {
      const used = performance.now() - start
      const pass = () => this.pass()
      if (used > longPieceMilliseconds) setTimeout(pass, used)
      else setImmediate(pass)
    }
  }

  private pass() {
    const resume = this.waiting.shift()
    if (resume) resume()
    else this.isFree = true
  }
}

const turnsByUser = new Map<number, Turns>()

/** Guests don't wait for each other, since a whole school signs in at once. */
export function turnsOf(ID: number) {
  const turns = turnsByUser.get(ID) ?? new Turns()
  if (ID) turnsByUser.set(ID, turns)
  return turns
}

/** Whom the running code works for. */
export interface Sender {
  /** 0 for guests, and for work that no request has begun */
  ID: number
  turns: Turns
  /** the connections that wait for the reply, none if it is wanted in any case */
  connections: Set<ServerResponse>
  /** keeps the reply to the write that runs, see `keepReply` */
  keepReply?: (reply: unknown) => void
  /** a learning record is saved, for which some of the disk is kept free */
  savesWork?: true
}
export const senderOf = (ID: number, connection?: ServerResponse): Sender => ({
  ID,
  turns: turnsOf(ID),
  connections: new Set(connection && [connection]),
})

/** Returns whether nobody waits for the reply any more. */
export const isGone = ({ connections }: Sender) =>
  connections.size > 0 && [...connections].every(({ destroyed, writableFinished }) => destroyed && !writableFinished)

const senders = new AsyncLocalStorage<Sender>()

/** Runs the code that answers a request. */
export const workFor = <T>(sender: Sender, work: () => T): T => senders.run(sender, work)

export const currentSender = (): Sender => senders.getStore() ?? { ID: 0, turns: new Turns(), connections: new Set() }

/**
 * Does long work in pieces, with a store each in a transaction of its own. The work yields wherever it may be interrupted.
 */
export async function inPieces<T>(work: Generator<void, T>, store?: Store): Promise<T> {
  const { turns } = currentSender()
  function goOn() {
    const end = performance.now() + pieceMilliseconds
    let step = work.next()
    while (!step.done && performance.now() < end) step = work.next()
    return step
  }
  try {
    for (;;) {
      const step = await turns.take(() => (store ? store.transaction(goOn) : goOn()))
      if (step.done) return step.value
    }
  } finally {
    // If a piece can't be stored, the work still has to release what it holds.
    work.return(undefined as T)
  }
}

/** Does work in one piece that could be interrupted, for a transaction with other changes. */
export function inOnePiece<T>(work: Generator<void, T>): T {
  let step = work.next()
  while (!step.done) step = work.next()
  return step.value
}
