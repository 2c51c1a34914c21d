import { reactive, ref } from 'vue'
import { lessonTypes } from '../../records/lesson'
import { roles } from '../../records/user'
import { common } from '../core/common'
import { notifyError } from '../kit/messages'
import { answersToFind } from './answers'
import type { StepProps } from './exercise'
import { maxMisses } from './results'
import { showVerdict, useQuestionQueue } from './useQuestionQueue'

/** What the server made of a spoken or written answer. */
export interface Recognition {
  /** the line for the popup, such as "文字识别：天地" */
  note: string
  isRight: boolean
}

/**
 * Asks the questions of a step whose answers the server recognises. Where it can't judge an answer the child may always go
 * on, even if he may not skip. `clear` takes the last answer away before every try.
 */
export function useRecognisedAnswers(props: StepProps, clear?: () => void) {
  const { exercise } = props
  const cannotJudge = ref(common.role === roles.guest)
  /** Some titles are never recognised, such as a rare character. */
  const misses = reactive(new Map<number, number>())
  let missing = 0
  let isSending = false

  const queue = useQuestionQueue(props, {
    prepare(question) {
      missing = answersToFind(lessonTypes.steps, question).length
      clear?.()
    },
    missing: () => missing,
    mayPass: ({ ID }) => cannotJudge.value || (misses.get(ID) ?? 0) >= maxMisses,
  })

  function judge({ note, isRight }: Recognition) {
    const { question } = queue
    if (isRight) missing = 0
    else misses.set(question.ID, (misses.get(question.ID) ?? 0) + 1)
    const entries = [{ ...question, Content: [question.Content, note].filter(Boolean).join('\n') }]
    queue.judge({ isRight }, async (signal) => {
      await showVerdict(exercise, { entries, display: exercise.lesson.Txtpic, isRight }, signal)
      clear?.()
    })
  }

  /**
   * Judges the answer that `recognise` sends. That function returns nothing when it has shown a failure, and 'kept' where nobody
   * judges: the answer is then kept for the teacher, and the next question comes.
   */
  function handIn(recognise: () => Promise<Recognition | 'kept' | void>) {
    if (common.role === roles.guest) return notifyError('注册用户才能使用这项功能，请注册或登录！')
    if (queue.isBusy || isSending) return
    isSending = true
    queue.begin(async (signal) => {
      const recognition = await recognise().finally(() => (isSending = false))
      signal.throwIfAborted()
      if (!recognition) return
      if (recognition === 'kept') return queue.next()
      cannotJudge.value = false
      judge(recognition)
    })
  }

  /** Shows why an answer could not be judged, if a reason is given, and lets the child go on. */
  function fail(reason?: string) {
    if (reason) notifyError(reason)
    cannotJudge.value = true
  }

  return { queue, handIn, fail }
}
