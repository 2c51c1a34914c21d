import type { Item0 } from '../../records/item0'
import { toBody } from '../../records/record'
import { borderAndBackgroundStyles } from '../items/batchStyles'
import type { ElementForm } from './form'

/** The labels of the fields that a batch update can copy from one element to others. */
export const styleLabels = {
  Fsize0: '字号',
  Fsize1: '效果字号',
  Fcolor0: '文字颜色',
  Fcolor00: '文字轮廓颜色',
  Fcolor1: '效果文字颜色',
  Fcolor10: '效果文字轮廓颜色',
  Fcolor40: '完成颜色',
  Ucolor: '朗读进度光标颜色',
  Ufcolor: '朗读进度文字颜色',
  Ucolor1: '效果进度光标颜色',
  Ufcolor1: '效果进度文字颜色',
  Staytime: '题目间隔时间',
  ...borderAndBackgroundStyles,
  Zoom: '填充方式',
  Bgx: '水平对齐方式',
  Bgy: '垂直对齐方式',
  Frcolor0: '朗读单元文字颜色',
  Frbgcolor0: '朗读单元背景颜色',
  Frcolor1: '效果单元文字颜色',
  Frbgcolor1: '效果单元背景颜色',
  Zindex: '叠放顺序',
  Audiocf: '音效',
  Txtustyle0: '文字下划线类型',
  Txtustyle1: '效果下划线类型',
  Txtucolor0: '文字下划线颜色',
  Txtucolor1: '效果下划线颜色',
  Frustyle0: '朗读单元下划线类型',
  Frustyle1: '效果单元下划线类型',
  Frucolor0: '朗读单元下划线颜色',
  Frucolor1: '效果单元下划线颜色',
  Lheight: '文字行高',
  Lspacing: '文字间距',
  Bgratio: '单行重复背景高宽比例',
  Bgoffsetx: '单行重复背景向左位移',
  Bgoffsety: '单行重复背景向下位移',
} satisfies { [F in keyof Item0]?: string }

/** The update applies to the elements with the same `Correct`. */
export const stylesBody = (form: ElementForm, fields: readonly (keyof typeof styleLabels)[]) =>
  toBody(form, ['Lid', 'Pid', 'Correct', ...fields])
