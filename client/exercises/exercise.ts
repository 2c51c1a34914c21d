import { reactive, shallowReactive } from 'vue'
import type { Lesson } from '../../records/lesson'
import { type Lessonstep, stepKinds, stepsOf } from '../../records/lessonstep'
import { isOneOf } from '../../records/record'
import type { Stepresult } from '../../records/result'
import { rootWindow } from '../core/rootWindow'
import { notifySuccess } from '../kit/messages'
import type { AnswerQuestion } from '../play/blank'
import { stopNarration } from './narrator'
import type { Popup } from './popups'
import { createResultSaver } from './resultSaver'
import type { Writing } from './writing'

/** What a child put into a blank. */
export interface Filling {
  text: string
  isRight: boolean
}

/** The player's dialogs. Each resolves when it closes, and an abort of the signal closes it. */
interface Dialogs {
  showItem(popup: Popup, signal: AbortSignal): Promise<void>
  askForAnswer(question: AnswerQuestion, signal: AbortSignal): Promise<string | undefined>
}

/** Returns one play of an exercise: what outlives the visit to a step, and the moves between the steps. */
export function createExercise(lesson: Lesson, settings: Lessonstep, dialogs: Dialogs) {
  const steps = stepsOf(lesson.Type, settings)
  const results = reactive<Stepresult[]>([])
  const saver = createResultSaver(lesson, results)

  const exercise = shallowReactive({
    ...dialogs,
    /** It is replaced when the voice is switched. */
    lesson,
    settings,
    steps,
    /** How often a step was entered. The first step is shown without being entered: it is silent and saves nothing. */
    entries: 0,
    results,
    saver,
    /** The IDs of the questions that were opened in the preview and in the summary. */
    previewed: reactive(new Set<number>()),
    recapped: reactive(new Set<number>()),
    /** What was filled into the questions of a fill-in lesson, by their IDs. */
    fillings: reactive(new Map<number, Filling>()),
    /** The pads of the copy and dictation steps, by step. */
    writings: new Map<number, Writing>(),
    setLessonStep,
    neighbour,
    /** These go to the previous and the next step. */
    back1: () => move(-1),
    forword1: () => move(1),
    finishStep,
  })
  rootWindow.curStep = steps[0]?.step ?? 0

  /** Enters a step, which starts over. Where the child may not skip, reaching the summary saves his results. */
  function setLessonStep(step: number): void {
    stopNarration()
    rootWindow.curStep = step
    exercise.entries++
    if (step === stepKinds.summary && !settings.Skipable && saver.canSave) void saver.saverecord()
  }

  /** Returns the enabled step after or before the one on screen. */
  function neighbour(by: 1 | -1) {
    return steps[steps.findIndex(({ step }) => step === rootWindow.curStep) + by]
  }

  function move(by: 1 | -1): void {
    const target = neighbour(by)
    if (target) setLessonStep(target.step)
  }

  function finishStep(): void {
    notifySuccess('已完成这个环节的学习，进入下一个环节！')
    move(1)
  }

  return exercise
}
export type Exercise = ReturnType<typeof createExercise>

/** Returns whether a step only reads its questions aloud. A loudspeaker stands in their place. */
export const hidesQuestions = (step: number) => isOneOf([stepKinds.test, stepKinds.dictation], step)

/** What every step gets. It is mounted anew each time it is entered. */
export interface StepProps {
  exercise: Exercise
  /** see `stepKinds` */
  step: number
}
