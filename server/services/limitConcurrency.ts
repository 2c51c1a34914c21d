import { refuse } from '../http/endpoint'
import { currentSender, isGone } from '../http/turns'

interface Waiting {
  /** the user's ID, 0 for guests */
  person: number
  isUrgent: boolean
  resume: () => void
}

/**
 * Returns a function that runs at most `maxRunning` tasks at once, and `maxPerPerson` of one user. Further tasks wait in a queue,
 * urgent ones in front. It takes turns between people, and drops a task whose sender has left.
 */
export function limitConcurrency(maxRunning: number, maxPerPerson = maxRunning) {
  const [running, waiting]: [number[], Waiting[]] = [[], []]
  /** when each person had his last turn, counted in turns */
  const lastTurns = new Map<number, number>()
  let turns = 0

  const mayStart = (person: number) =>
    running.length < maxRunning && (!person || running.filter((other) => other === person).length < maxPerPerson)

  function start(person: number) {
    running.push(person)
    lastTurns.set(person, ++turns)
  }

  /** Lower comes first. */
  const rank = ({ person, isUrgent }: Waiting) => (isUrgent ? -Infinity : (lastTurns.get(person) ?? 0))

  function startNext() {
    const ready = waiting.filter(({ person }) => mayStart(person))
    if (!ready.length) return
    const next = ready.reduce((first, task) => (rank(task) < rank(first) ? task : first))
    waiting.splice(waiting.indexOf(next), 1)
    start(next.person)
    next.resume()
  }

  return async function limited<T>(work: () => Promise<T>, isUrgent = false): Promise<T> {
    const sender = currentSender()
    const person = sender.ID
    if (mayStart(person)) start(person)
    else await new Promise<void>((resume) => waiting.push({ person, isUrgent, resume }))
    try {
      return isGone(sender) ? refuse('请求已取消！') : await work()
    } finally {
      running.splice(running.indexOf(person), 1)
      startNext()
    }
  }
}
