import { refuse } from '../http/endpoint'
import { currentSender, isGone } from '../http/turns'

/** a user's ID, 0 for guests, or what else tells people apart */
type Person = number | string

interface Waiting {
  person: Person
  resume: () => void
}

/**
 * Returns a function that runs at most `maxRunning` tasks at once, and `maxPerPerson` of one user. Further tasks wait in a queue.
 * It takes turns between people, with the urgent tasks of each first, and drops a task whose sender has left.
 */
export function limitConcurrency(maxRunning: number, maxPerPerson = maxRunning) {
  const [running, waiting]: [Person[], Waiting[]] = [[], []]
  /** when each person had his last turn, counted in turns */
  const lastTurns = new Map<Person, number>()
  let turns = 0

  const mayStart = (person: Person) =>
    running.length < maxRunning && (!person || running.filter((other) => other === person).length < maxPerPerson)

  function start(person: Person) {
    running.push(person)
    lastTurns.set(person, ++turns)
  }

  /** Lower comes first. */
  const rank = ({ person }: Waiting) => lastTurns.get(person) ?? 0

  function startNext() {
    const ready = waiting.filter(({ person }) => mayStart(person))
    if (!ready.length) return
    const next = ready.reduce((first, task) => (rank(task) < rank(first) ? task : first))
    waiting.splice(waiting.indexOf(next), 1)
    start(next.person)
    next.resume()
  }

  return async function limited<T>(work: () => Promise<T>, person: Person = currentSender().ID, isUrgent = false): Promise<T> {
    const sender = currentSender()
    if (mayStart(person)) start(person)
    else await new Promise<void>((resume) => waiting[isUrgent ? 'unshift' : 'push']({ person, resume }))
    try {
      return isGone(sender) ? refuse('请求已取消！') : await work()
    } finally {
      running.splice(running.indexOf(person), 1)
      startNext()
      if (!running.length) lastTurns.clear()
    }
  }
}
