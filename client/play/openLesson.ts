import { getCurrentScope } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { type Lesson, lessonTypes } from '../../records/lesson'
import { getResultLesson } from '../core/api/lesson'
import { common } from '../core/common'
import { goBack } from '../core/goBack'
import { useLessonSource } from '../core/lessonSource'
import { rootWindow } from '../core/rootWindow'
import { notifyError, notifySuccess } from '../kit/messages'
import { backRoute } from './backRoutes'
import { useLessonLoader } from './lessonLoader'

interface Player {
  /** The lesson types that the player accepts; without a list it accepts any. */
  types?: readonly number[]
  /** Returns the lesson on screen, if there is one. */
  current(): Lesson | null
  /** The user whose results are reviewed. Whoever may read these gets their lesson, also one that he may not play. */
  resultsOf?: number
  /** Returns the lesson to open in place of one that can't be played, if there is one. */
  passOver?(lessonId: number): number | undefined
  /** Puts the lesson on screen. A promise that it returns is awaited while the media are preloaded. */
  show(lesson: Lesson): unknown
  /** Preloads the lesson's media: pass `load` of the screen's `MediaLoading`. */
  preload?(lesson: Lesson, signal: AbortSignal): Promise<void>
  /** Starts playing, once `show` and `preload` have finished. */
  start?(): void
  /** Takes over the same lesson in another voice. Without it the lesson is shown and started anew. */
  replace?(lesson: Lesson): void
}

/**
 * How every player opens a lesson, from the server or from a lesson file: it is fetched, checked, shown, logged, preloaded
 * and started. The screen calls `openFromRoute` when it is mounted, and shows `LessonLoading` until it has a lesson.
 */
export function useOpenLesson(player: Player) {
  const { query } = useRoute()
  const router = useRouter()
  const scope = getCurrentScope()
  /** The name of the screen that opened the player. */
  const from = String(query.from)
  const source = useLessonSource()

  const leave = (lessonId: number) => router.replace(backRoute(query, lessonId))
  const loader = useLessonLoader({ load, leave: (lessonId) => goOn(lessonId) || leave(lessonId) })

  /** Opens the lesson after one that can't be played, and returns whether there is one. */
  function goOn(lessonId: number): boolean {
    const next = player.passOver?.(lessonId)
    if (next) loader.open(next)
    return !!next
  }

  function refuse(message: string, lessonId: number) {
    if (goOn(lessonId)) return
    notifyError(message)
    void leave(lessonId)
  }

  const fetchLesson = (id: number, voice: number) =>
    player.resultsOf
      ? getResultLesson(player.resultsOf, id, voice)
      : source.getLesson(id, 0, 1, Number(query.treeid0) || 0, voice)

  /** The visit cannot be logged without a network; a lesson file plays all the same. */
  function logVisit({ ID }: Lesson) {
    if (navigator.onLine) void source.insertLessonlog(ID)
  }

  async function load(lessonId: number, signal: AbortSignal): Promise<void> {
    // The route's voice belongs to the route's lesson, not to the next one of a film.
    const voice = lessonId === Number(query.lid) ? Number(query.laid) || 0 : 0
    const lesson = await fetchLesson(lessonId, voice)
    signal.throwIfAborted()
    rootWindow.Lessonaudioid = voice
    if (player.types && !player.types.includes(lesson.Type)) return refuse('课程类型错误！', lesson.ID)
    // A writing lesson has a text in place of items.
    if (!lesson.itemvs?.length && !player.types?.includes(lessonTypes.writing)) return refuse('课程没有内容！', lesson.ID)
    rootWindow.Lessontype = lesson.Type
    const showing = player.show(lesson)
    logVisit(lesson)
    await Promise.all([showing, player.preload?.(lesson, signal)])
    signal.throwIfAborted()
    player.start?.()
  }

  /** Reloads the lesson on screen in another voice version. */
  async function changeVoice(voice: number) {
    const lesson = await fetchLesson(lessonId(), voice)
    if (!scope?.active || player.current()?.ID !== lesson.ID) return
    rootWindow.Lessonaudioid = voice
    logVisit(lesson)
    if (player.replace) player.replace(lesson)
    else {
      await player.show(lesson)
      player.start?.()
    }
    notifySuccess('声音切换完成！')
  }

  /** Opens the lesson that the route's `lid` names, or after a reload the one that its film has reached. */
  function openFromRoute() {
    const named = Number(query.lid)
    const film = query.filmid ? common.filmlist.split(',').map(Number) : []
    if (named) loader.open(film.includes(named) ? film[0]! : named)
    else refuse('找不到课程！', 0)
  }

  /** Returns the ID of the lesson on screen, or else of the one that is awaited. */
  const lessonId = () => player.current()?.ID ?? (loader.lessonId || Number(query.lid))

  /** An author who tries his lesson out goes back to the designer. */
  function back() {
    const before = String(history.state?.back)
    return goBack(router, before.startsWith('/itemdesign') ? before : backRoute(query, lessonId()))
  }

  return { source, from, loader, lessonId, openFromRoute, changeVoice, back }
}
