import { watch } from 'vue'
import type { RouteLocation, Router } from 'vue-router'
import { isSignInExpired } from './api/send'
import { common } from './common'
import { haveLessonFiles } from './lessonSource'
import { rootWindow } from './rootWindow'

/** Screens that guests may see: the public home, every player, the dictionary and two tools that work on local files. */
const publicPaths = /^\/(login|register|home|offlinefile|dict|audiocut|video2gif|showlesson\w*)?\/?$/i

export const isPublic = (path: string) => publicPaths.test(path)

/** Returns which kind of screen a route shows; the toolbar chooses its buttons by it. */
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

/** Redirects guests from screens that need a sign-in. Permissions by role are checked by the server. */
export function guard(router: Router) {
  router.beforeEach((to) => {
    // Open lesson files are held in memory, so a reload loses them.
    if (isOffline(to) && !haveLessonFiles()) return '/offlinefile'
    return isPublic(to.path) || (common.userID && common.token) ? true : '/home'
  })
  router.afterEach((to, _, failure) => {
    if (failure) return
    Object.assign(common, screenKind(to.fullPath))
    rootWindow.isOffline = isOffline(to)
    // The screen that was refused kept what was typed. Loaded anew, the page offers to sign in, or uses another tab's sign-in.
    if (isSignInExpired() && !haveLessonFiles()) location.reload()
  })
  // A session may end while a screen that needs it is open.
  watch(
    () => common.userID,
    (id) => {
      if (!id && !isPublic(router.currentRoute.value.path)) void router.replace('/home')
    },
  )
}
