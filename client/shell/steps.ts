import { learningSteps, type Lessonstep } from '../../records/lessonstep'

/** Returns the enabled steps of a lesson of that type. */
export const stepsOf = (type: number, running: Lessonstep) =>
  learningSteps.filter(({ step, types }) => types.includes(type) && running[`Step${step}` as keyof Lessonstep] === 1)
