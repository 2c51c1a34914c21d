import { uses } from '../../records/item0'
import { lessonTypes } from '../../records/lesson'
import type { Fields } from '../kit/fields'
import type { ElementForm } from './form'
import { hasEffect, type ElementContext, isPositioned } from './context'
import { anyColour, border, both, colour, isUse, lineStyle, slider, type When } from './rows'

/** How the text looks: what is changed most. Sizes are percent of the page's width. */
export function textBasics(place: ElementContext): Fields<ElementForm> {
  const here: When = (element) => isPositioned(place, element)
  const effect: When = (element) => hasEffect(place, element)
  return [
    slider('字号', 'Fsize0', 1, 100, 0.1, here),
    colour('文字颜色', 'Fcolor0', here),
    anyColour('文字轮廓颜色', 'Fcolor00', here),
    anyColour('文字背景颜色', 'Txtbgcolor', here),
    anyColour('背景颜色', 'Txtbgcolor', (element) => !here(element)),
    ...border('Txtb', (element) => !here(element)),
    '效果',
    slider('效果字号', 'Fsize1', 1, 100, 0.1, effect),
    colour('效果文字颜色', 'Fcolor1', effect),
    anyColour('效果文字轮廓颜色', 'Fcolor10', effect),
    anyColour('效果文字背景颜色', 'Txtbgcolor1', effect),
  ]
}

/** What few texts need. */
export function textDetails(place: ElementContext): Fields<ElementForm> {
  const here: When = (element) => isPositioned(place, element)
  const noted = () => place.lessonType === lessonTypes.steps
  const read: When = both(here, ({ Correct }) => Correct !== 4)
  const spoken = both(read, isUse(uses.dynamic))
  const revealed = both(spoken, place.reading)
  return [
    '段落',
    slider('首行缩进', 'Indent', 0, 100, 0.1),
    slider('文字行高', 'Lheight', 0, 3, 0.01),
    slider('文字间距', 'Lspacing', -1, 3, 0.01, here),
    slider('说明首行缩进', 'Indent6', 0, 100, 0.1, noted),
    slider('说明文字行高', 'Lheight6', 0, 3, 0.01, noted),
    '边框',
    ...border('Txtb', here),
    '下划线',
    lineStyle('文字下划线类型', 'Txtustyle0', read),
    anyColour('文字下划线颜色', 'Txtucolor0', read),
    lineStyle('效果下划线类型', 'Txtustyle1', revealed),
    anyColour('效果下划线颜色', 'Txtucolor1', revealed),
    '朗读时',
    anyColour('朗读进度文字颜色', 'Ufcolor', read),
    anyColour('朗读进度光标颜色', 'Ucolor', read),
    anyColour('朗读单元文字颜色', 'Frcolor0', read),
    anyColour('朗读单元背景颜色', 'Frbgcolor0', read),
    lineStyle('朗读单元下划线类型', 'Frustyle0', spoken),
    anyColour('朗读单元下划线颜色', 'Frucolor0', spoken),
    anyColour('完成颜色', 'Fcolor40', read),
    '朗读时的效果',
    anyColour('效果进度文字颜色', 'Ufcolor1', revealed),
    anyColour('效果进度光标颜色', 'Ucolor1', revealed),
    anyColour('效果单元文字颜色', 'Frcolor1', revealed),
    anyColour('效果单元背景颜色', 'Frbgcolor1', revealed),
    lineStyle('效果单元下划线类型', 'Frustyle1', revealed),
    anyColour('效果单元下划线颜色', 'Frucolor1', revealed),
  ]
}
