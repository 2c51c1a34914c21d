import type { Router } from 'vue-router'
import { rotateLessons } from '../../records/film'
import { isPageLesson, lessonTypes } from '../../records/lesson'
import { playStates } from '../../records/playback'
import type { CatalogueLesson } from '../catalogue/catalogueLessons'
import type { CatalogueContext } from '../catalogue/catalogueTabs'
import { idsOf } from '../catalogue/lessonCommands'
import { common } from '../core/common'
import { ask, notifyError, notifyWarning } from '../kit/messages'
import { saveResumePoint } from '../play/film'
import { playRoute } from '../play/playRoute'
import type { Films } from './useFilms'

type Lessons = readonly CatalogueLesson[]

/** Returns the ways to start the film that is shown. `screen` has the film's lessons as they are listed. */
export function filmPlayer(router: Router, films: Films, screen: Pick<CatalogueContext, 'lessons' | 'returnQuery'>) {
  const resumeLesson = () => screen.lessons?.find(({ ID }) => ID === films.resumeID)

  /** Opens the first lesson. The reader goes on with the others by itself, and begins again after the last. */
  async function start(first: CatalogueLesson, order: readonly number[]) {
    const route = playRoute(first, screen.returnQuery())
    if (!route) return notifyWarning('无法获得课程类型！')
    if (first.ID !== films.shown!.Lid0) saveResumePoint(first.ID)
    common.stay = playStates.playing
    if (isPageLesson(first.Type))
      Object.assign(common, { filmlist: order.join(), split: 0, splitlink: 0, activewindow: 'mainwindow' })
    // Where an earlier visit left the film is out of date when the browser's back button leads here again.
    await router.replace({ query: { ...router.currentRoute.value.query, filmlid0: undefined } })
    await router.push(route)
  }

  /** Plays the whole film from a lesson on. Only combined lessons follow each other, so any other plays alone. */
  function playFrom(first: CatalogueLesson) {
    const combined = screen.lessons!.filter(({ Type }) => Type === lessonTypes.combined)
    return start(first, rotateLessons(idsOf(combined), first.ID))
  }

  /** Plays the film from the chosen lesson. If it was left at another one, the user decides between the two. */
  async function playChosen(chosen: CatalogueLesson) {
    const resumed = resumeLesson()
    if (!resumed || resumed.ID === chosen.ID) return playFrom(chosen)
    const decision = await ask('您选择的课程与上次播放的课程不一致，请选择播放内容！', {
      yes: '接续上次播放',
      no: '播放新选课程',
    })
    if (decision !== 'closed') await playFrom(decision === 'yes' ? resumed : chosen)
  }

  /** Plays exactly these lessons, again and again. */
  const loop = (lessons: Lessons) => start(lessons[0]!, idsOf(lessons))

  /** Plays the film as the ticks and the resume point suggest, and asks where they leave a choice. */
  async function showFilm(ticked: Lessons) {
    if (!screen.lessons?.length) return notifyError('您选择的电影没有课程！')
    if (ticked.length === 1) return playChosen(ticked[0]!)
    if (ticked.length) {
      const decision = await ask('是否要播放您选择的课程？', { yes: '播放所选课程', no: '播放全部课程' })
      if (decision !== 'no') return decision === 'yes' ? loop(ticked) : undefined
    }
    const resumed = resumeLesson()
    if (!resumed) return notifyError(ticked.length ? '只能选择一个课程！' : '请选择课程！')
    const question = '发现您有播放记录，如果您要从新的课程开始播放，请选择一个课程！'
    if ((await ask(question, { yes: '接续上次播放', no: '重新选择课程' })) === 'yes') await playFrom(resumed)
  }

  return { playChosen, loop, showFilm }
}
