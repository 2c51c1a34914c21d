import { type Component, reactive, shallowReactive } from 'vue'
import type { Cartoon } from '../../records/cartoon'
import type { Lesson } from '../../records/lesson'
import type { Lessonstep } from '../../records/lessonstep'
import type { Picture } from '../../records/media'
import { common, type PaneName } from './common'
import { EventBus } from './eventBus'

/** What a screen in a pane offers to the window and to dialogs. What it lacks is not asked of it. */
export interface PaneScreen {
  /** its name, such as 'showlessonread' */
  myself: string
  /** the lesson on screen */
  pvData?: Lesson | null
  start?(): void
  stop?(): void
  /** the way back to where the screen was opened from */
  back?(): void
  /** keeps what was drawn, before another pane becomes the active one */
  savehand?(): Promise<void>
  saverecord?(): void
  goResult?(): void
  setLessonStep?(step: number): void
  /** tools of its own, which the toolbar shows while the screen is on */
  commands?: readonly PaneCommand[]
}

export interface PaneCommand {
  label: string
  icon: Component
  run(): unknown
  /** offered only while this holds */
  when?(): boolean
  /** drawn as switched on */
  on?(): boolean
}

/** The window: its panes, what the screens in them tell it, and which dialogs are open. */
export const rootWindow = reactive({
  panes: shallowReactive<Partial<Record<PaneName, PaneScreen>>>({}),
  /** dialogs of the window itself that are open */
  openDialogs: 0,
  /** backgrounds in a random order: `Type` 1 picture, 2 video */
  pvBackground: [] as Picture[],
  /** the scenes to choose from for the lesson on screen, and the one that runs */
  pvCartoon: [] as Cartoon[],
  runCartoon: null as Cartoon | null,
  /** what the user put in the scene's place, null a blank; it shows while `showBG` of `common` is 1 */
  runBackground: null as Picture | null,
  /** type of the lesson, and of the page, on screen */
  Lessontype: 0,
  Itemtype: 0,
  /** the learning steps that the lesson on screen offers */
  Lessonstep: null as Lessonstep | null,
  curStep: 1,
  /** 1 landscape, 2 portrait: what the pages are laid out for */
  Orient: 1,
  /** the lesson on screen lies in a lesson file */
  isOffline: false,
})

export const activePane = () => rootWindow.panes[common.activewindow]
const visiblePanes = () => Object.values(rootWindow.panes).filter((pane) => pane !== undefined)

/** While a dialog of the window is open the screens' swipes and keys do nothing. */
export const haveOpendialog = () => rootWindow.openDialogs > 0

export function stopPanes() {
  common.stay = 1
  for (const pane of visiblePanes()) pane.stop?.()
}

/** A click on another pane: everything stops, what was drawn in the old one is kept, then the new one is active. */
export async function setActivePane(name: PaneName) {
  if (name === common.activewindow) return
  stopPanes()
  try {
    await activePane()?.savehand?.()
  } finally {
    common.activewindow = name
    EventBus.emit('activewindow-changed')
  }
}
