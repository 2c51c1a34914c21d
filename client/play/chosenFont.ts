import { shallowRef } from 'vue'
import { fontFaces } from '../../records/fonts'
import { sysNodes } from '../../records/sys'
import { getValueSysList } from '../core/api/sys'
import { common } from '../core/common'

/** Returns the lesson to draw: a copy in the font chosen in the play settings, so that the choice is never stored with it. */
export const withChosenFont = <L extends { Ffamily: string }>(lesson: L): L =>
  common.chosenFont ? { ...lesson, Ffamily: common.chosenFont } : lesson

/** Returns the fonts to choose from. The built-in ones stand in until the server's list is there, or when it fails. */
export function useFonts() {
  const fonts = shallowRef(Object.entries(fontFaces).map(([name, { grid }]) => ({ Title: name, Vstring: name, Vinteger: grid })))
  if (navigator.onLine)
    getValueSysList(sysNodes.fonts).then(
      (rows) => (fonts.value = rows),
      () => undefined,
    )
  return fonts
}
