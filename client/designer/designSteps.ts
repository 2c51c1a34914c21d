import { computed } from 'vue'
import { lessonTypes } from '../../records/lesson'
import { lessonstep, stepKinds, stepsOf } from '../../records/lessonstep'
import { isOneOf } from '../../records/record'
import { common } from '../core/common'

/** The designer's step lists number some steps in their own way; every other number is that of `stepKinds`. */
const ownCodes: Record<number, number> = {
  11: stepKinds.fillIn,
  12: stepKinds.fillIn,
  13: stepKinds.summary,
  14: stepKinds.sorting,
  15: stepKinds.relations,
}

/** The learning step in whose layout the designer shows an exercise. */
export const shownStep = computed(() => ownCodes[common.Lessonstep] ?? common.Lessonstep)

/** Returns the steps of a lesson of that type. The preview of a fill-in lesson looks like its fill-in step. */
export const designSteps = (type: number) =>
  stepsOf(type, lessonstep).filter(({ step }) => type !== lessonTypes.fillIn || step !== stepKinds.preview)

/** Returns the value of `common.Lessonstep` that shows a step of a lesson of that type. */
export function codeOf(step: number, type: number) {
  if (step === stepKinds.summary && type !== lessonTypes.fillIn) return step
  return Number(Object.keys(ownCodes).find((code) => ownCodes[Number(code)] === step) ?? step)
}

/** Returns whether the step shows all questions at once. */
export const showsAllQuestions = () => isOneOf([stepKinds.preview, stepKinds.fillIn, stepKinds.summary], shownStep.value)

/** Returns whether the step shows the answers of a question. */
export const showsAnswers = () =>
  isOneOf([stepKinds.review, stepKinds.test, stepKinds.sorting, stepKinds.relations], shownStep.value)
