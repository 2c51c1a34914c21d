import { shallowReactive } from 'vue'
import type { Item } from '../../records/item'
import { speak } from '../play/narration'

/** The question or answer that is being read aloud, and the fraction of its sound that has played. */
const narration = shallowReactive({ id: 0, progress: 0 })
let running = new AbortController()

export function stopNarration() {
  running.abort()
  narration.id = 0
}

/** Reads a question or an answer aloud, in place of what is being read. It resolves when the sound ends or is replaced. */
export async function narrate(record: Pick<Item, 'ID' | 'Pointspeed' | 'Aufilename'>, file = record.Aufilename) {
  stopNarration()
  const { signal } = (running = new AbortController())
  narration.id = record.ID
  try {
    await speak({ file, lead: record.Pointspeed }, { signal, progress: (fraction) => (narration.progress = fraction) })
  } catch (error) {
    if (!signal.aborted) throw error
  }
}

/** Returns how far a record has been read, or undefined while it is not being read. */
export const progressOf = ({ ID }: { ID: number }) => (narration.id === ID && narration.progress) || undefined
