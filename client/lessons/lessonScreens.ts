import type { Component } from 'vue'
import type { LocationQueryRaw } from 'vue-router'
import IconScene from '~icons/ph/film-slate-duotone'
import IconDesign from '~icons/ph/paint-brush-duotone'
import IconPages from '~icons/ph/notebook-duotone'
import IconSteps from '~icons/ph/steps-duotone'
import { isExercise, lessonTypes, type LessonTile } from '../../records/lesson'

/** A screen that works on one lesson, with the route query that it needs. */
export interface LessonScreen {
  label: string
  icon: Component
  path: string
  acceptsType(type: number): boolean
  query(lesson: LessonTile): LocationQueryRaw
}

const hasItems = (type: number) => type !== lessonTypes.writing

export const stepScreen: LessonScreen = {
  label: '环节',
  icon: IconSteps,
  path: '/lessonstepmgmt',
  acceptsType: isExercise,
  query: ({ ID, Title, Type }) => ({ userid: 0, selectlessonid: 0, lessonid: ID, ltitle: Title, ltype: Type }),
}
export const sceneScreen: LessonScreen = {
  label: '场景',
  icon: IconScene,
  path: '/kidcartoon',
  acceptsType: isExercise,
  query: ({ ID, Title }) => ({ userid: 0, realname: '', lid: ID, ltitle: Title }),
}
const itemScreen: LessonScreen = {
  label: '内容',
  icon: IconPages,
  path: '/itemmgmt',
  acceptsType: hasItems,
  query: ({ ID, Title, Type }) => ({ lid: ID, ltitle: Title, type: Type }),
}
const designScreen: LessonScreen = {
  label: '设计',
  icon: IconDesign,
  path: '/itemdesign',
  acceptsType: hasItems,
  query: ({ ID, Title, Type, Txtpic, Txtpic0 }) => ({
    lid: ID,
    ltitle: Title,
    lessontype: Type,
    txtpic: Txtpic,
    txtpic0: Txtpic0,
  }),
}

/** The screens that work on a lesson, in the order of its menu. */
export const lessonScreens = [stepScreen, sceneScreen, itemScreen, designScreen]
