/** The questions of a step in the order they are asked. A question that got a wrong answer is asked again at the end. */
export interface Queue<Question> {
  questions: readonly Question[]
  /** the index of the question on screen, or after the last one the number of questions */
  index: number
  /** wrong answers since that question was asked */
  mistakes: number
}

export const newQueue = <Question>(questions: readonly Question[]): Queue<Question> => ({ questions, index: 0, mistakes: 0 })

export const isFinished = ({ questions, index }: Queue<unknown>) => index === questions.length

/** Returns the question on screen, where the last one stays when the step is finished. */
export const questionOf = <Question>({ questions, index }: Queue<Question>) => questions[Math.min(index, questions.length - 1)]!

/** Returns whether the question on screen is over: no answer is `missing`, or the `allowed` mistakes (0 any) are used up. */
export const isOver = ({ mistakes }: Queue<unknown>, missing: number, allowed: number) =>
  missing === 0 || (allowed > 0 && mistakes >= allowed)

/** Returns the queue on the next or previous question, without judging the one on screen; undefined before the first. */
export function skip<Question>({ questions, index }: Queue<Question>, by: 1 | -1): Queue<Question> | undefined {
  return index + by < 0 ? undefined : { questions, index: Math.min(index + by, questions.length), mistakes: 0 }
}

/** Returns the queue after the question on screen is over. */
export function advance<Question>(queue: Queue<Question>): Queue<Question> {
  const { questions, index, mistakes } = queue
  if (!mistakes) return { questions, index: index + 1, mistakes: 0 }
  return { questions: [...questions.toSpliced(index, 1), questions[index]!], index, mistakes: 0 }
}
