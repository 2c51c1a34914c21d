import { answerKinds, uses } from '../../records/item0'
import { lessonTypes } from '../../records/lesson'
import type { Fields } from '../kit/fields'
import type { ElementForm } from './form'
import { hasEffect, type ElementContext, isPositioned } from './context'
import { anyColour, border, both, colour, hasUse, lineStyle, slider, type When } from './rows'

/** Returns the text styles that are changed most often. Sizes are in percent of the page's width, and change by `step`. */
export function basicTextFields(context: ElementContext, step: number): Fields<ElementForm> {
  const positioned: When = (element) => isPositioned(context, element)
  const effect: When = (element) => hasEffect(context, element)
  return [
    slider('字号', 'Fsize0', 1, 100, step, positioned),
    colour('文字颜色', 'Fcolor0', positioned),
    anyColour('文字轮廓颜色', 'Fcolor00', positioned),
    anyColour('文字背景颜色', 'Txtbgcolor', positioned),
    anyColour('背景颜色', 'Txtbgcolor', (element) => !positioned(element)),
    ...border('Txtb', (element) => !positioned(element)),
    '效果',
    slider('效果字号', 'Fsize1', 1, 100, step, effect),
    colour('效果文字颜色', 'Fcolor1', effect),
    anyColour('效果文字轮廓颜色', 'Fcolor10', effect),
    anyColour('效果文字背景颜色', 'Txtbgcolor1', effect),
  ]
}

/** The line height is a multiple of the font size, so it changes in smaller steps. */
export const paragraphFields = (step: number) => [
  slider('首行缩进', 'Indent', 0, 100, step),
  slider('文字行高', 'Lheight', 0, 3, step / 10),
]

/** Returns the folded text styles, which few texts need. */
export function detailTextFields(context: ElementContext, step: number): Fields<ElementForm> {
  const positioned: When = (element) => isPositioned(context, element)
  const hasNotes = () => context.lessonType === lessonTypes.steps
  const readable: When = both(positioned, ({ Correct }) => Correct !== answerKinds.pauseOn)
  const spoken = both(readable, hasUse(uses.dynamic))
  const withEffect = both(spoken, context.reading)
  return [
    '段落',
    ...paragraphFields(step),
    slider('文字间距', 'Lspacing', -1, 3, step / 10, positioned),
    slider('说明首行缩进', 'Indent6', 0, 100, step, hasNotes),
    slider('说明文字行高', 'Lheight6', 0, 3, step / 10, hasNotes),
    slider('题目间隔时间', 'Staytime', 0, 300, 1, both(positioned, hasUse(uses.dynamic))),
    '边框',
    ...border('Txtb', positioned),
    '下划线',
    lineStyle('文字下划线类型', 'Txtustyle0', readable),
    anyColour('文字下划线颜色', 'Txtucolor0', readable),
    lineStyle('效果下划线类型', 'Txtustyle1', withEffect),
    anyColour('效果下划线颜色', 'Txtucolor1', withEffect),
    '朗读时',
    anyColour('朗读进度文字颜色', 'Ufcolor', readable),
    anyColour('朗读进度光标颜色', 'Ucolor', readable),
    anyColour('朗读单元文字颜色', 'Frcolor0', readable),
    anyColour('朗读单元背景颜色', 'Frbgcolor0', readable),
    lineStyle('朗读单元下划线类型', 'Frustyle0', spoken),
    anyColour('朗读单元下划线颜色', 'Frucolor0', spoken),
    anyColour('完成颜色', 'Fcolor40', readable),
    '朗读时的效果',
    anyColour('效果进度文字颜色', 'Ufcolor1', withEffect),
    anyColour('效果进度光标颜色', 'Ucolor1', withEffect),
    anyColour('效果单元文字颜色', 'Frcolor1', withEffect),
    anyColour('效果单元背景颜色', 'Frbgcolor1', withEffect),
    lineStyle('效果单元下划线类型', 'Frustyle1', withEffect),
    anyColour('效果单元下划线颜色', 'Frucolor1', withEffect),
  ]
}
