import { watch } from 'vue'
import { type RouteLocationNormalized, type Router, START_LOCATION } from 'vue-router'
import { isSignInExpired } from './api/send'
import { common } from './common'
import { followRoute, haveLessonFiles, showsLessonFile } from './lessonSource'
import { stopPanes } from './rootWindow'
import { isUnsaved, mayLeave } from './unsaved'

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
    showWriting: dictionary && withLesson,
    showLitem: route.startsWith('/lessonitemmgmt'),
  }
}

/**
 * A new URL is a new screen. A screen with its state in the query stays, unless it gets another lesson, page or student. A
 * lesson file has the IDs of the server that it came from, so the opener counts too.
 */
export const screenKey = ({ meta, path, fullPath, query }: RouteLocationNormalized) =>
  meta.stateInQuery ? [path, query.from, query.lid, query.pid, query.id].join() : fullPath

/** Redirects guests from screens that need a sign-in. Permissions by role are checked by the server. */
export function guard(router: Router) {
  const withSignIn = (to: RouteLocationNormalized) => (isPublic(to.path) || (common.userID && common.token) ? true : '/home')
  // Open lesson files are held in memory, so a reload loses them.
  router.beforeEach((to) => (showsLessonFile(to) && !haveLessonFiles() ? '/offlinefile' : withSignIn(to)))
  // At a start the server may refuse the stored session while the screen's code is still being loaded.
  router.beforeResolve(withSignIn)
  router.beforeEach((to, from) => {
    if (screenKey(to) === screenKey(from) || !isUnsaved('screen')) return true
    stopPanes()
    return mayLeave('screen')
  })
  // An address that was typed makes an entry of its own. The router takes it for the one before, and a refused way back would
  // lead out of the app.
  globalThis.addEventListener?.('popstate', ({ state }) => {
    if (state) return
    const entry = router.options.history.state
    entry.position = Number(entry.position) + 1
    history.replaceState(entry, '')
  })
  // The router hears of new addresses only once it shows a screen.
  globalThis.addEventListener?.('hashchange', () => {
    if (router.currentRoute.value === START_LOCATION) void router.replace(location.hash.slice(1))
  })
  router.afterEach((to, from, failure) => {
    if (failure) return
    if (screenKey(to) !== screenKey(from)) {
      // A zoom belongs to what was zoomed, and would crop the next lesson.
      common.scale = 1
    }
    Object.assign(common, screenKind(to.fullPath))
    followRoute(to)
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
