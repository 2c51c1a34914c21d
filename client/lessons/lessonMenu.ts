import type { Router } from 'vue-router'
import type { LessonTile } from '../../records/lesson'
import IconEdit from '~icons/ph/pencil-simple-duotone'
import IconPlay from '~icons/ph/play-duotone'
import IconDelete from '~icons/ph/trash-duotone'
import { playRoute } from '../play/playRoute'
import type { LessonCommand } from './ChooseCommand.vue'
import { lessonScreens } from './lessonScreens'

/** The lesson types for which a menu offers an entry, by its label. Entries that are not named follow their screens. */
export type MenuRules = Partial<Record<string, (type: number) => boolean>>

interface MenuOptions {
  /** The query that leads from the lesson's screens back to the menu's opener. */
  returnQuery: Record<string, string>
  rules?: MenuRules
  edit(): unknown
  remove(): unknown
}

/** Returns what an author can do with one lesson. */
export function lessonMenu(
  router: Router,
  lesson: LessonTile,
  { returnQuery, rules = {}, edit, remove }: MenuOptions,
): LessonCommand[] {
  const player = playRoute(lesson, returnQuery)
  const screens = lessonScreens
    .filter(({ label, acceptsType }) => (rules[label] ?? acceptsType)(lesson.Type))
    .map(({ label, icon, path, query }) => ({
      label,
      icon,
      run: () => router.push({ path, query: { ...returnQuery, ...query(lesson) } }),
    }))
  const canEdit = rules.编辑?.(lesson.Type) ?? true
  const design = screens.find(({ label }) => label === '设计')
  return [
    ...(player ? [{ label: '播放', icon: IconPlay, run: () => router.push(player) }] : []),
    ...screens.filter((screen) => screen !== design),
    ...(canEdit ? [{ label: '编辑', icon: IconEdit, run: edit }] : []),
    ...(design ? [design] : []),
    { label: '删除', icon: IconDelete, danger: true, run: remove },
  ]
}
