import { common } from '../core/common'

/** Returns the lesson to draw: a copy in the font chosen in the play settings, so that the choice is never stored with it. */
export const withChosenFont = <L extends { Ffamily: string }>(lesson: L): L =>
  common.chosenFont ? { ...lesson, Ffamily: common.chosenFont } : lesson
