/*
 * Turns a user record into menu commands and into the text that asks before his deletion. Building
 * them navigates nowhere: the router is used when a command's `run` is called, and the deletion is
 * left to the caller.
 */
import type { Router } from 'vue-router'
import IconLessons from '~icons/ph/books-duotone'
import IconResults from '~icons/ph/chart-bar-duotone'
import IconFilms from '~icons/ph/film-reel-duotone'
import type { User } from '../../records/user'
import type { LessonCommand } from '../lessons/ChooseCommand.vue'
import { sceneScreen, stepScreen } from '../lessons/lessonScreens'
import type { Opener } from '../play/backRoutes'

/** Returns the entries of a student's menu that lead to his screens. */
export function studentScreens(router: Router, { ID, Realname: realname }: User): LessonCommand[] {
  // The last three entries share these keys and name the student `userid`, while the first two
  // pass him as `id`. `satisfies` lets the type check fail if `Opener` stops allowing this value.
  const allLessons = { userid: ID, realname, ltitle: '', from: 'kidmgmt' satisfies Opener }
  return [
    { label: '选择课程', icon: IconLessons, path: '/userkidlesson', query: { id: ID, realname } },
    { label: '课程电影', icon: IconFilms, path: '/userfilmlesson', query: { id: ID, realname } },
    { ...stepScreen, label: '学习环节', query: { ...allLessons, lessonid: 0, ltype: 0, selectlessonid: 0 } },
    { ...sceneScreen, label: '选择场景', query: { ...allLessons, lid: 0 } },
    { label: '查看成绩', icon: IconResults, path: '/kidrecord', query: { ...allLessons, lid: 0 } },
  ].map(({ label, icon, path, query }) => ({ label, icon, run: () => router.push({ path, query }) }))
}

/** Returns the question before a student is deleted. It tells which quotas go with him. */
export function deleteQuestion({ Realname, Aipic, Aitoken }: User): string {
  // `quota` follows the number directly, so it starts with its measure word: 500 and '字智能解答' give
  // “500字智能解答额度”. An amount of 0 or less adds nothing.
  const lost = (amount: number, quota: string) =>
    amount > 0 ? `您要删除的用户还有${amount}${quota}额度，这些额度将会被一起删除无法恢复！` : ''
  return `${lost(Aitoken, '字智能解答')}${lost(Aipic, '幅智能绘画')}确认要删除 "姓名=${Realname}" 的数据吗？`
}
