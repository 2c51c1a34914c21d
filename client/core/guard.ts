import type { Router } from 'vue-router'
import { common } from './common'

/** Screens that guests may see: the public home, every player, the dictionary and two tools that work on local files. */
const open = /^\/(login|register|home|dict|audiocut|video2gif|showlesson\w*)?\/?$/i

export const isPublic = (path: string) => open.test(path)

/** Which kind of screen a route shows; the toolbar chooses its buttons by it. */
export function screenKind(fullPath: string) {
  const route = fullPath.toLowerCase()
  const dictionary = route.startsWith('/dict')
  const withLesson = /[?&](lid=|from=offlinefile)/.test(route)
  return {
    showLesson: route.startsWith('/showlesson'),
    showItemdesign: route.startsWith('/itemdesign'),
    showRecord: route.startsWith('/kidrecordshow'),
    /** the dictionary on its own, and as the player of a writing lesson */
    showDict: dictionary && !withLesson,
    showdict: dictionary && withLesson,
    showLitem: route.startsWith('/lessonitemmgmt'),
  }
}

/** Sends guests home from screens that are not theirs. Which role may do what is the server's to check. */
export function guard(router: Router) {
  router.beforeEach((to) => isPublic(to.path) || (common.userID && common.token) || '/home')
  router.afterEach((to) => Object.assign(common, screenKind(to.fullPath)))
}
