import { hasPicture, hasText, type Item0 } from '../../records/item0'

/** Returns what a child sees of an answer: its text, its picture or both, as `display` says; '' for an invisible one. */
const looksOf = ({ Title, Picfilename }: Item0, display: number) =>
  [hasText(display) && Title.trim(), hasPicture(display) && Picfilename].filter(Boolean).join('\n')

/**
 * Returns whether it is an answer's turn among those that remain to be put in order. Of answers that look alike any may
 * come first, as either 一 in 一闪一闪.
 */
export function isNext(remaining: readonly Item0[], answer: Item0, display = answer.Txtpic) {
  if (remaining[0]?.ID === answer.ID) return true
  const looks = looksOf(answer, display)
  return !!looks && remaining.some(({ ID }) => ID === answer.ID) && looks === looksOf(remaining[0]!, display)
}

/** Returns the answers that remain after one was found. If another was due, that one takes its place. */
export function withoutFound(remaining: readonly Item0[], id: number): Item0[] {
  const [due, ...rest] = remaining
  return rest.map((answer) => (answer.ID === id ? due! : answer))
}
