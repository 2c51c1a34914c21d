/** Where a child stands in an exercise. */
export interface Standing {
  /** The step has nothing left to do: its cards were opened, or its questions answered. */
  isDone: boolean
  /** The question on screen can't be answered, or not by this child. */
  isPassable: boolean
  /** Another step follows. */
  hasNextStep: boolean
  /** The child may not skip, so he gets only the way that is due. */
  isLocked: boolean
}

/**
 * Returns what leads on from a step. One way is always `due`, and stands out: the `task` that the step sets, which is on its cards,
 * its pad or its microphone, or else the button for the next `question`, the next `step` or the `end` of the exercise.
 */
export function waysOn({ isDone, isPassable, hasNextStep, isLocked }: Standing) {
  const afterStep = hasNextStep ? 'step' : 'end'
  const due = isDone ? afterStep : isPassable ? 'question' : 'task'
  return {
    due,
    question: due === 'question' || (!isLocked && !isDone),
    step: due === 'step' || (!isLocked && hasNextStep),
    end: due === 'end',
  } as const
}
