import { computed, reactive, ref, shallowRef, watch } from 'vue'
import type { Item } from '../../records/item'
import { allowedMistakes, stepKinds } from '../../records/lessonstep'
import { notifyError } from '../kit/messages'
import { useTask, wait } from '../play/task'
import { questionOrder } from './answers'
import { type Exercise, hidesQuestions, type StepProps } from './exercise'
import { narrate, playVerdict, untilSilent } from './narrator'
import type { Popup } from './popups'
import { advance, isOver, newQueue, type Queue, skip } from './queue'
import { updateItemResult } from './results'

interface Rules {
  /** Sets the step up for a question that is asked, or asked again. */
  prepare(question: Item): void
  /** Returns how many answers of the question on screen have yet to be found. */
  missing(): number
  /** A question that is solved ends with its content's sound. */
  closingNarration?: boolean
  /** Returns whether a question may be passed where the child may not skip; by default one that has nothing to find may. */
  mayPass?(question: Item): boolean
}

/** The seconds between the sound for right or wrong and the popup. */
const verdictSeconds = 1

/** Plays the lesson's sound for right or wrong, and then shows the popup with its face. */
export async function showVerdict({ lesson, showItem }: Exercise, popup: Popup, signal: AbortSignal) {
  if (playVerdict(lesson, !!popup.isRight)) await wait(verdictSeconds, signal)
  await showItem(popup, signal)
}

/** Asks the questions of a step one at a time, counts the answers, and finishes the step after the last question. */
export function useQuestionQueue({ exercise, step }: StepProps, rules: Rules) {
  const { prepare, missing, closingNarration, mayPass } = rules
  const task = useTask()
  const queue = shallowRef(newQueue<Item>([]))
  const question = computed(() => queue.value.questions[queue.value.index]!)
  /** An answer is being shown, and taps on answers are ignored. */
  const isBusy = ref(false)
  /** The question has nothing to find, so it can always be passed and is never asked again. */
  const isEmpty = ref(false)
  /** The question should be heard but has no voice, so it can be passed. */
  const isSilent = computed(() => hidesQuestions(step) && !question.value.Aufilename)
  /** Nobody can write what he doesn't hear, so nothing counts. An answer of the test can still be found by trying. */
  const isUnknowable = computed(() => isSilent.value && step === stepKinds.dictation)

  const playAudio = () => void narrate(question.value)

  function ask(next: Queue<Item>) {
    task.stop()
    queue.value = next
    isBusy.value = false
    prepare(question.value)
    isEmpty.value = !mayPass && missing() === 0
  }

  /** Asks and reads the next question, or calls `otherwise` if there is none. */
  function askOr(next: Queue<Item> | undefined, otherwise: () => void) {
    if (!next) return otherwise()
    ask(next)
    playAudio()
  }

  /** Counts an answer and lets `show` present it. Then it moves on if the question is over. */
  function judge(isRight: boolean, show: (signal: AbortSignal) => Promise<unknown>) {
    if (!isUnknowable.value) updateItemResult(exercise.results, question.value.ID, isRight)
    if (!isRight && !isEmpty.value && !isUnknowable.value) queue.value = { ...queue.value, mistakes: queue.value.mistakes + 1 }
    isBusy.value = true
    task.begin(async (signal) => {
      await show(signal)
      const over = isOver(queue.value, missing(), allowedMistakes(step, exercise.settings))
      if (over && missing()) notifyError(`答题次数已用完，遗漏 ${missing()} 个答案！`)
      else if (over && closingNarration) {
        void narrate(question.value, question.value.Aufilename0)
        await untilSilent()
      }
      signal.throwIfAborted()
      isBusy.value = false
      if (over) askOr(advance(queue.value), exercise.finishStep)
    })
  }

  watch(
    () => exercise.lesson,
    (lesson) => ask(newQueue(questionOrder(lesson))),
    { immediate: true },
  )
  if (exercise.entries) playAudio()

  return reactive({
    question,
    isBusy,
    isPassable: computed(() => isSilent.value || (mayPass?.(question.value) ?? isEmpty.value)),
    position: computed(() => queue.value.index + 1),
    attempt: computed(() => queue.value.mistakes + 1),
    total: computed(() => queue.value.questions.length),
    playAudio,
    judge,
    /** Runs work that is cancelled when the question is left. */
    begin: task.begin,
    /** Goes on without judging the question on screen. */
    next: () => askOr(skip(queue.value, 1), exercise.finishStep),
    back0: () => askOr(skip(queue.value, -1), exercise.back1),
    forword0: () => askOr(skip(queue.value, 1), exercise.forword1),
  })
}
export type QuestionQueue = ReturnType<typeof useQuestionQueue>
