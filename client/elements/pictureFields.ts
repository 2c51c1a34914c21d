import { pictureFits, uses } from '../../records/item0'
import type { Fields } from '../kit/fields'
import type { ElementForm } from './form'
import { type ElementContext, isPositioned } from './context'
import { anyColour, border, both, choice, slider, type When } from './rows'

const isRepeated: When = ({ Zoom }) => Zoom === pictureFits.strip

/** Returns the fields for how a picture or video fills its box. */
export function pictureFields(context: ElementContext): Fields<ElementForm> {
  const positioned: When = (element) => isPositioned(context, element)
  const fitted = both(positioned, ({ Zoom }) => Zoom === pictureFits.contain)
  return [
    choice(
      '填充方式',
      'Zoom',
      { 拉伸充满: pictureFits.stretch, 保持比例: pictureFits.contain, 单行重复: pictureFits.strip },
      positioned,
    ),
    slider('向左位移', 'Bgoffsetx', 0, 10, 0.01, isRepeated),
    slider('向下位移', 'Bgoffsety', 0, 10, 0.01, isRepeated),
    slider('高宽比例', 'Bgratio', 0.3, 3, 0.01, isRepeated),
    choice('水平对齐方式', 'Bgx', { 左: 'left', 中: 'center', 右: 'right' }, fitted),
    choice('垂直对齐方式', 'Bgy', { 上: 'top', 中: 'center', 下: 'bottom' }, fitted),
    anyColour('背景颜色', 'Picbgcolor'),
    slider(
      '虚化距离',
      'Picblur',
      -50,
      100,
      1,
      both(positioned, ({ Zoom }) => Zoom !== pictureFits.strip),
    ),
    ...border('Picb'),
  ]
}

/** Only a writing area has border fields here. An effect picture uses the border of the first picture. */
export const secondPictureFields = border('Picb', ({ Static }) => Static === uses.hand)
