import { watch } from 'vue'
import type { RouteLocation, Router } from 'vue-router'
import { common } from './common'
import { haveLessonFiles } from './lessonSource'
import { rootWindow } from './rootWindow'

/** Screens that guests may see: the public home, every player, the dictionary and two tools that work on local files. */
const open = /^\/(login|register|home|offlinefile|dict|audiocut|video2gif|showlesson\w*)?\/?$/i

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

const isOffline = (route: RouteLocation) => route.query.from === 'offlinefile'

/** Sends guests home from screens that are not theirs. Which role may do what is the server's to check. */
export function guard(router: Router) {
  router.beforeEach((to) => {
    // Lesson files are open until the page is loaded anew.
    if (isOffline(to) && !haveLessonFiles()) return '/offlinefile'
    return isPublic(to.path) || (common.userID && common.token) ? true : '/home'
  })
  router.afterEach((to, _, failure) => {
    if (failure) return
    Object.assign(common, screenKind(to.fullPath))
    rootWindow.isOffline = isOffline(to)
  })
  // A sign-in may end while a screen of its own is on show.
  watch(
    () => common.userID,
    (id) => {
      if (!id && !isPublic(router.currentRoute.value.path)) void router.replace('/home')
    },
  )
}
