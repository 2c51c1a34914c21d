import { lessonTypes } from '../../records/lesson'
import type { Lessonstep } from '../../records/lessonstep'

const { steps, fillIn, sorting, relations } = lessonTypes

/** The learning steps in the order they are taken, with their numbers and the types of lesson that have them. */
const allSteps = [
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

/** Returns the enabled steps of a lesson of that type. */
export const stepsOf = (type: number, running: Lessonstep) =>
  allSteps.filter(({ step, types }) => types.includes(type) && running[`Step${step}` as keyof Lessonstep] === 1)
