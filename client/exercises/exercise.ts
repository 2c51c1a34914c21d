import { reactive, shallowReactive } from 'vue'
import type { Lesson } from '../../records/lesson'
import { type Lessonstep, stepKinds, stepsOf } from '../../records/lessonstep'
import { isOneOf } from '../../records/record'
import type { Stepresult } from '../../records/result'
import { rootWindow } from '../core/rootWindow'
import { notifySuccess } from '../kit/messages'
import type { StrokeGroup } from '../ink/strokes'
import type { AnswerQuestion } from '../play/blank'
import { stopNarration } from './narrator'
import type { Popup } from './popups'
import type { Queue } from './queue'
import { createResultSaver } from './resultSaver'
import type { Writing } from './writing'

/** What a child put into a blank. */
export interface Filling {
  text: string
  isRight: boolean
}

/** An answer that was given to the question on screen. */
export interface Given {
  isRight: boolean
  /** the ID of the answer that was tapped, or of the statement that was completed with `text` */
  id?: number
  text?: string
}

/** Where a child is in a step that asks one question at a time. */
export interface Place extends Pick<Queue<number>, 'index' | 'mistakes'> {
  /** the IDs of the questions, in the order they are asked */
  questions: number[]
  given: Given[]
  /** what he has written and not handed in yet */
  strokes?: StrokeGroup[]
}

/** What is kept of a play on the device, apart from its results. */
export interface Stage {
  step: number
  place?: Place
  fillings: [question: number, Filling][]
  mistakes?: [question: number, string[]][]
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
  const mistakes = new Map<number, string[]>()
  const saver = createResultSaver(lesson, results, mistakes)

  const exercise = shallowReactive({
    ...dialogs,
    /** It is replaced when the voice is switched. */
    lesson,
    settings,
    steps,
    /** How often a step was entered. The first step is shown without being entered: it is silent and saves nothing. */
    entries: 0,
    results,
    /** the wrong answers by the IDs of their questions */
    mistakes,
    saver,
    /** The IDs of the questions that were opened in the preview and in the summary. */
    previewed: reactive(new Set<number>()),
    recapped: reactive(new Set<number>()),
    /** What was filled into the questions of a fill-in lesson, by their IDs. */
    fillings: reactive(new Map<number, Filling>()),
    /** The pads of the copy and dictation steps, by step. */
    writings: new Map<number, Writing>(),
    /** Where steps go on when they are entered. All others start over. */
    places: new Map<number, Place>(),
    /** Returns where the child is in the step on screen, if that asks questions. */
    place: undefined as (() => Place) | undefined,
    stage,
    goOnAt,
    setLessonStep,
    neighbour,
    /** These go to the previous and the next step. */
    back1: () => move(-1),
    forword1: () => move(1),
    finishStep,
    end,
  })
  rootWindow.curStep = steps[0]?.step ?? 0

  /** Enters a step. */
  function setLessonStep(step: number): void {
    stopNarration()
    exercise.place = undefined
    rootWindow.curStep = step
    exercise.entries++
  }

  function stage(): Stage {
    const fillings = [...exercise.fillings].map(([id, filling]): [number, Filling] => [id, { ...filling }])
    return { step: rootWindow.curStep, place: exercise.place?.(), fillings, mistakes: [...mistakes] }
  }

  /** Returns to where the child was when the page was closed. */
  function goOnAt({ step, place, fillings, mistakes: made = [] }: Stage) {
    for (const [id, words] of made) mistakes.set(id, words)
    for (const [id, filling] of fillings) exercise.fillings.set(id, filling)
    if (!steps.some((each) => each.step === step)) return
    rootWindow.curStep = step
    if (place) exercise.places.set(step, place)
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
    notifySuccess(neighbour(1) ? '已完成这个环节的学习，进入下一个环节！' : '已经完成本课程的学习！')
    move(1)
  }

  /** The end of the exercise saves its results where the child may not skip; elsewhere they are offered to be saved. */
  function end(): void {
    if (!settings.Skipable && saver.canSave) void saver.saverecord()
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
