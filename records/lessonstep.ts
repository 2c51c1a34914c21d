import { type Lesson, lessonTypes } from './lesson'
import { fieldsOf, isOneOf } from './record'

/**
 * Which learning steps run in a lesson, and how. With `Userid` 0 they are the lesson's own, with `Lessonid` 0 the
 * student's for every lesson.
 */
export const lessonstep = {
  ID: 0,
  Userid: 0,
  Lessonid: 0,
  /** 1 runs, 0 is skipped: preview, learn, review, test, read aloud, copy, dictation, summary, fill in, sort, relate */
  Step1: 1,
  Step2: 1,
  Step3: 1,
  Step4: 1,
  Step5: 1,
  Step6: 1,
  Step7: 1,
  Step8: 1,
  Step9: 1,
  Step10: 1,
  Step11: 1,
  /** how often the learn step shows a question */
  Repeat2: 3,
  /** wrong answers that a question allows in the step of that number, 0 any */
  Repeat3: 0,
  Repeat4: 0,
  Repeat5: 0,
  Repeat6: 0,
  Repeat7: 0,
  Repeat10: 0,
  Repeat11: 0,
  /** 1: the student may jump between the steps */
  Skipable: 1,
  /** seconds that the effect of an answer stays */
  Staytime: 3,
}
export type Lessonstep = typeof lessonstep

/** The fields that hold settings, as opposed to those that say whose they are. */
export type StepSetting = Exclude<keyof Lessonstep, 'ID' | 'Userid' | 'Lessonid'>
export const stepSettings = fieldsOf(lessonstep).filter((field) => !['ID', 'Userid', 'Lessonid'].includes(field)) as StepSetting[]

/** Returns the least and the greatest value of a setting. */
export function stepLimits(setting: StepSetting): { min: number; max: number } {
  if (setting === 'Staytime') return { min: 1, max: 30 }
  if (setting === 'Repeat2') return { min: 1, max: 10 }
  return { min: 0, max: setting.startsWith('Repeat') ? 10 : 1 }
}

/** The learning steps of exercises, by the number in their `Step` and `Repeat` fields. */
export const stepKinds = {
  preview: 1,
  learn: 2,
  review: 3,
  test: 4,
  readAloud: 5,
  copy: 6,
  dictation: 7,
  summary: 8,
  fillIn: 9,
  sorting: 10,
  relations: 11,
} as const
export type StepKind = (typeof stepKinds)[keyof typeof stepKinds]

const { steps, fillIn, sorting, relations } = lessonTypes

/** The steps in the order they are taken, with the slot of a scene that stands behind each and the lesson types that have it. */
export const learningSteps = [
  { step: stepKinds.preview, title: '预习', sceneSlot: '1', types: [steps, fillIn, sorting, relations] },
  { step: stepKinds.learn, title: '学习', sceneSlot: '2', types: [steps] },
  { step: stepKinds.review, title: '复习', sceneSlot: '3', types: [steps] },
  { step: stepKinds.test, title: '测试', sceneSlot: '4', types: [steps] },
  { step: stepKinds.readAloud, title: '朗读', sceneSlot: '5', types: [steps] },
  { step: stepKinds.copy, title: '抄写', sceneSlot: '6', types: [steps] },
  { step: stepKinds.dictation, title: '听写', sceneSlot: '7', types: [steps] },
  { step: stepKinds.fillIn, title: '填空', sceneSlot: '10', types: [fillIn] },
  { step: stepKinds.sorting, title: '排序', sceneSlot: '11', types: [sorting] },
  { step: stepKinds.relations, title: '关系', sceneSlot: '12', types: [relations] },
  { step: stepKinds.summary, title: '总结', sceneSlot: '8', types: [steps, fillIn, sorting, relations] },
] as const

/** The slot of a scene that stands behind the answer popup. */
export const popupSceneSlot = '9'
export type SceneSlot = (typeof learningSteps)[number]['sceneSlot'] | typeof popupSceneSlot

/** Returns the enabled steps of a lesson of that type. */
export const stepsOf = (type: number, settings: Lessonstep) =>
  learningSteps.filter(({ step, types }) => isOneOf<number>(types, type) && settings[`Step${step}` as keyof Lessonstep] === 1)

/** Returns whether settings leave a lesson of that type, 0 for any, something to do besides looking at the summary. */
export function leavesSteps(type: number, settings: Lessonstep) {
  const tasks = learningSteps.filter(({ step }) => step !== stepKinds.summary)
  const own = tasks.filter(({ types }) => isOneOf<number>(types, type))
  return (own.length ? own : tasks).some(({ step }) => settings[`Step${step}`] === 1)
}

/** Returns whether any question has answers. Without one, nothing could be done in the steps that ask for them. */
export const hasAnswers = ({ itemvs = [] }: Pick<Lesson, 'itemvs'>) => itemvs.some((question) => !!question.itemvs?.length)
export const withoutAnswerSteps = (settings: Lessonstep): Lessonstep => ({
  ...settings,
  Step3: 0,
  Step4: 0,
  Step10: 0,
  Step11: 0,
})

/** Returns the first settings that leave a lesson of that type something to do, or else those of all steps. */
export const playableSettings = (found: readonly Lessonstep[], type: number, isAnswered: boolean): Lessonstep =>
  found.find((settings) => leavesSteps(type, isAnswered ? settings : withoutAnswerSteps(settings))) ?? lessonstep

/** Returns how many wrong answers a question allows in a step; 0 means any number. */
export const allowedMistakes = (step: number, settings: Lessonstep) => settings[`Repeat${step}` as keyof Lessonstep]
