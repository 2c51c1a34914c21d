import { computed, reactive, ref, shallowRef, watch } from 'vue'
import type { Item } from '../../records/item'
import type { Lesson } from '../../records/lesson'
import { allowedMistakes, stepKinds } from '../../records/lessonstep'
import { notifyError } from '../kit/messages'
import { fillBlank, withoutBrackets } from '../play/blank'
import { useTask, wait } from '../play/task'
import { questionOrder } from './answers'
import { type Exercise, type Given, hidesQuestions, type Place, type StepProps } from './exercise'
import { narrate, playVerdict, stopNarration, untilSilent } from './narrator'
import type { Popup } from './popups'
import { advance, isFinished, isOver, newQueue, questionOf, type Queue, skip } from './queue'
import { countAnswer, isTooHard } from './results'

interface Rules {
  /** Sets the step up for a question that is asked, or asked again. */
  prepare(question: Item): void
  /** Returns how many answers of the question on screen have yet to be found. */
  missing(): number
  /** Shows an answer that was given before the page was closed. */
  restore?(given: Given): void
  /** A question that is solved ends with its content's sound. */
  closingNarration?: boolean
  /** Returns whether a question may be passed where the child may not skip. By default one may that is too hard for him. */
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
  const { prepare, missing, restore, closingNarration, mayPass } = rules
  const task = useTask()
  const queue = shallowRef(newQueue<Item>([]))
  const question = computed(() => questionOf(queue.value))
  let given: Given[] = []
  /** An answer is being shown. */
  const isShowing = ref(false)
  /** The question has nothing to find, so it can always be passed and is never asked again. */
  const isEmpty = ref(false)
  /** The question should be heard but has no voice, so it can be passed. */
  const isSilent = computed(() => hidesQuestions(step) && !question.value.Aufilename)
  /** Nobody can write what he doesn't hear, so nothing counts. An answer of the test can still be found by trying. */
  const isUnknowable = computed(() => isSilent.value && step === stepKinds.dictation)

  /** The sentence that ends the question before is cut short, or two voices would speak at once. */
  function playAudio() {
    stopNarration()
    void narrate(question.value)
  }

  function ask(next: Queue<Item>) {
    task.stop()
    queue.value = next
    isShowing.value = false
    given = []
    prepare(question.value)
    isEmpty.value = !mayPass && missing() === 0
  }

  /** Asks and reads the next question, or calls `leave` beyond the first or the last one. */
  function askOr(next: Queue<Item> | undefined, leave: () => void) {
    if (next && !isFinished(next)) {
      ask(next)
      return playAudio()
    }
    if (next) queue.value = next
    leave()
  }

  const isQuestionOver = () => isOver(queue.value, missing(), allowedMistakes(step, exercise.settings))

  function place(): Place {
    // An answer that is being shown counts already.
    const goesOn = isShowing.value && isQuestionOver()
    const { questions, ...at } = goesOn ? advance(queue.value) : queue.value
    return { ...at, questions: questions.map(({ ID }) => ID), given: goesOn ? [] : [...given] }
  }

  /** Starts the step, or goes on where the child has left it. The lesson may have got other questions since. */
  function start(lesson: Lesson, left?: Place) {
    const questions = left?.questions.flatMap((id) => lesson.itemvs!.find(({ ID }) => ID === id) ?? [])
    if (questions?.length !== lesson.itemvs!.length) return ask(newQueue(questionOrder(lesson)))
    ask({ questions, index: left!.index, mistakes: left!.mistakes })
    given = left!.given
    for (const each of given) restore?.(each)
  }

  /** Returns an answer as the child saw it, '' for one that he spoke or wrote: that is kept itself. */
  function wordsOf({ id, text }: Given) {
    const title = question.value.itemvs?.find(({ ID }) => ID === id)?.Title ?? ''
    return text === undefined ? title : withoutBrackets(fillBlank(title, text))
  }

  /** Counts an answer and lets `show` present it. Then it moves on if the question is over. */
  function judge(answer: Given, show: (signal: AbortSignal) => Promise<unknown>) {
    const { isRight } = answer
    given.push(answer)
    if (!isUnknowable.value) countAnswer(exercise, question.value.ID, isRight, wordsOf(answer))
    if (!isRight && !isEmpty.value && !isUnknowable.value) queue.value = { ...queue.value, mistakes: queue.value.mistakes + 1 }
    isShowing.value = true
    task.begin(async (signal) => {
      await show(signal)
      const over = isQuestionOver()
      if (over && missing()) notifyError(`答题次数已用完，遗漏 ${missing()} 个答案！`)
      else if (over && closingNarration) {
        void narrate(question.value, question.value.Aufilename0)
        await untilSilent()
      }
      signal.throwIfAborted()
      isShowing.value = false
      if (over) askOr(advance(queue.value), exercise.finishStep)
    })
  }

  start(exercise.lesson, exercise.places.get(step))
  exercise.places.delete(step)
  exercise.place = place
  watch(
    () => exercise.lesson,
    (lesson) => start(lesson),
  )
  if (exercise.entries) playAudio()

  return reactive({
    question,
    /** Taps on answers are ignored. */
    isBusy: computed(() => isShowing.value || isFinished(queue.value)),
    isFinished: computed(() => isFinished(queue.value)),
    isPassable: computed(
      () => isSilent.value || isEmpty.value || (mayPass?.(question.value) ?? isTooHard(exercise.results, question.value)),
    ),
    position: computed(() => Math.min(queue.value.index + 1, queue.value.questions.length)),
    attempt: computed(() => queue.value.mistakes + 1),
    total: computed(() => queue.value.questions.length),
    playAudio,
    place,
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
