import type { Item } from '../../records/item'
import { isPageLesson } from '../../records/lesson'
import { toBody } from '../../records/record'
import { type ItemForm, toRecord } from './form'

/** The labels of the fields that a batch update can copy from one item to others. */
type StyleLabels = { [F in keyof Item]?: string }

/** Borders and backgrounds of texts and pictures. Elements have these too. */
export const borderAndBackgroundStyles = {
  Txtbcolor: '文字边框颜色',
  Txtbwidth: '文字边框宽度',
  Txtbstyle: '文字边框类型',
  Picbcolor: '图片边框颜色',
  Picbwidth: '图片边框宽度',
  Picbstyle: '图片边框类型',
  Txtbgcolor: '文字背景颜色',
  Txtbgcolor1: '效果文字背景颜色',
  Picbgcolor: '图片背景颜色',
}

const pageStyles: StyleLabels = {
  Staytime: '翻页间隔时间',
  Staytime1: '朗读开始间隔时间',
  Bgheight: '页面高度',
  Bgcolor: '背景颜色',
  Bgfixed: '背景展示方式',
  Zoom: '背景填充方式',
  Bgx: '背景水平对齐方式',
  Bgy: '背景垂直对齐方式',
}

const questionStyles: StyleLabels = {
  Fcolor00: '文字轮廓颜色',
  Fcolor40: '完成颜色',
  Ucolor: '朗读进度光标颜色',
  Ufcolor: '朗读进度文字颜色',
  ...borderAndBackgroundStyles,
  Bgcolor: '背景颜色',
  Col3: '答案排列',
  Fsize3: '题目字号',
  Fsize4: '答案字号',
  Indent: '首行缩进',
  Lheight: '文字行高',
  Indent6: '说明首行缩进',
  Lheight6: '说明文字行高',
}

export const styleLabels = (lessonType: number): StyleLabels => (isPageLesson(lessonType) ? pageStyles : questionStyles)

export const stylesBody = (form: ItemForm, fields: readonly (keyof Item)[]) => toBody(toRecord(form), ['Lid', 'Pid', ...fields])
