import { lessonTypes } from './lesson'
import { fieldsOf } from './record'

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

const { steps, fillIn, sorting, relations } = lessonTypes

/** The learning steps in the order they are taken, with their numbers and the types of lesson that have them. */
export const learningSteps = [
  { step: 1, title: '预习', types: [steps, fillIn, sorting, relations] },
  { step: 2, title: '学习', types: [steps] },
  { step: 3, title: '复习', types: [steps] },
  { step: 4, title: '测试', types: [steps] },
  { step: 5, title: '朗读', types: [steps] },
  { step: 6, title: '抄写', types: [steps] },
  { step: 7, title: '听写', types: [steps] },
  { step: 9, title: '填空', types: [fillIn] },
  { step: 10, title: '排序', types: [sorting] },
  { step: 11, title: '关系', types: [relations] },
  { step: 8, title: '总结', types: [steps, fillIn, sorting, relations] },
]
