import type { common } from '../core/common'
import { type Face, type Style, underline } from './styles'

type Unit = `Fr${'color' | 'bgcolor' | 'ustyle' | 'ucolor'}${Face}`
type Cursor = 'Ufcolor' | 'Ucolor' | 'Ufcolor1' | 'Ucolor1'
/** The user's highlight settings, which replace the lesson's when `showSet` is 1. */
type Look = Pick<typeof common, Unit | Cursor | 'showSet' | 'pointScope' | 'PointerStyle' | 'ulOffset'>

/** Returns the style of the lines being read. They have none when the highlight covers single characters. */
export function unitStyle(look: Look, element: Pick<Look, Unit>, face: Face): Style {
  if (Number(look.pointScope) !== 1) return {}
  const from = Number(look.showSet) === 1 ? look : element
  return {
    color: from[`Frcolor${face}`] || undefined,
    backgroundColor: from[`Frbgcolor${face}`] || undefined,
    ...underline(from[`Frustyle${face}`], from[`Frucolor${face}`], look.ulOffset),
  }
}

/** Returns the style of the word being spoken. */
export function cursorStyle(look: Look, record: Partial<Pick<Look, Cursor>>, face: Face = 0): Style {
  const from = Number(look.showSet) === 1 ? look : record
  const [colour, line] = face ? [from.Ufcolor1, from.Ucolor1] : [from.Ufcolor, from.Ucolor]
  const kind = line ? (Number(look.PointerStyle) === 1 ? 'solid' : 'double') : 'none'
  return { color: colour || undefined, ...underline(kind, line!, look.ulOffset) }
}
