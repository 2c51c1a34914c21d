import type { Router } from 'vue-router'
import type { Lesson } from '../../records/lesson'
import IconEdit from '~icons/ph/pencil-simple-duotone'
import IconPlay from '~icons/ph/play-duotone'
import IconDelete from '~icons/ph/trash-duotone'
import { playRoute } from '../play/playRoute'
import type { LessonCommand } from './ChooseCommand.vue'
import { lessonScreens } from './lessonScreens'

interface Host {
  /** what brings the screens for the lesson back to their opener */
  place: Record<string, string>
  edit(): unknown
  remove(): unknown
}

/** What an author can do with one lesson. */
export function lessonMenu(router: Router, lesson: Lesson, { place, edit, remove }: Host): LessonCommand[] {
  const player = playRoute(lesson, place)
  const screens = lessonScreens(router, lesson).map(({ label, icon, path, query }) => ({
    label,
    icon,
    run: () => router.push({ path, query: { ...place, ...query(lesson) } }),
  }))
  return [
    ...(player ? [{ label: '播放', icon: IconPlay, run: () => router.push(player) }] : []),
    ...screens,
    { label: '编辑', icon: IconEdit, run: edit },
    { label: '删除', icon: IconDelete, danger: true, run: remove },
  ]
}
