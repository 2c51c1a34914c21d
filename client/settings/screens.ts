import { activePane, type ScreenName } from '../core/rootWindow'

/** Returns a test of whether the active pane shows one of the screens with these names. */
export const onScreen =
  (...names: ScreenName[]) =>
  () =>
    names.some((name) => name === activePane()?.myself)

const exercisePlayers: ScreenName[] = ['showlessonreme', 'showlessoncalc', 'showlessonsort', 'showlessonrela']

export const onReader = onScreen('showlessonread')
export const onExercise = onScreen(...exercisePlayers)
export const onPlayer = onScreen('showlessonread', ...exercisePlayers)
export const onDesigner = onScreen('itemdesign')
export const onDictionary = onScreen('dict')
/** The screens that show a student's questions without playing them. */
export const onViewer = onScreen('showrecord', 'showlitem')
