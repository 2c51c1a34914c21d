import type { common } from '../core/common'
import { type Face, type Style, underline } from './styles'

type Unit = `Fr${'color' | 'bgcolor' | 'ustyle' | 'ucolor'}${Face}`
type Cursor = 'Ufcolor' | 'Ucolor' | 'Ufcolor1' | 'Ucolor1'
/** The user's own look of reading, which may stand in for every lesson's. */
type Look = Pick<typeof common, Unit | Cursor | 'showSet' | 'pointScope' | 'PointerStyle' | 'ulOffset'>

/** The lines that are being read. Where single characters are the unit they keep the text's own colours. */
export function unitStyle(look: Look, element: Pick<Look, Unit>, face: Face): Style {
  if (Number(look.pointScope) !== 1) return {}
  const from = Number(look.showSet) === 1 ? look : element
  return {
    color: from[`Frcolor${face}`] || undefined,
    backgroundColor: from[`Frbgcolor${face}`] || undefined,
    ...underline(from[`Frustyle${face}`], from[`Frucolor${face}`], look.ulOffset),
  }
}

/** The word just spoken. */
export function cursorStyle(look: Look, record: Partial<Pick<Look, Cursor>>, face: Face = 0): Style {
  const from = Number(look.showSet) === 1 ? look : record
  const [colour, line] = face ? [from.Ufcolor1, from.Ucolor1] : [from.Ufcolor, from.Ucolor]
  const kind = line ? (Number(look.PointerStyle) === 1 ? 'solid' : 'double') : 'none'
  return { color: colour || undefined, ...underline(kind, line!, look.ulOffset) }
}
