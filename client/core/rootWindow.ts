import { type Component, reactive, shallowReactive } from 'vue'
import type { Cartoon } from '../../records/cartoon'
import { type Lesson, orientations } from '../../records/lesson'
import type { Lessonstep } from '../../records/lessonstep'
import type { Picture } from '../../records/media'
import { playStates } from '../../records/playback'
import { common, type PaneName } from './common'
import { EventBus } from './eventBus'

/** What a screen in a pane offers to the window and to dialogs. The toolbar hides the buttons for members that it lacks. */
export interface PaneScreen {
  /** its name, such as 'showlessonread' */
  myself: string
  /** the lesson on screen */
  pvData?: Lesson | null
  start?(): void
  stop?(): void
  /** returns to where the screen was opened from */
  back?(): void
  /** saves the handwriting before another pane becomes the active one */
  savehand?(): Promise<void>
  saverecord?(): void
  goResult?(): void
  setLessonStep?(step: number): void
  /** extra toolbar buttons while the screen is active */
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

/** The state of the window: its panes, what their screens report, and how many dialogs are open. */
export const rootWindow = reactive({
  panes: shallowReactive<Partial<Record<PaneName, PaneScreen>>>({}),
  /** number of open dialogs */
  openDialogs: 0,
  /** background pictures and videos in a random order */
  pvBackground: [] as Picture[],
  /** the scenes to choose from for the lesson on screen, and the one that runs */
  pvCartoon: [] as Cartoon[],
  runCartoon: null as Cartoon | null,
  /** the background that replaces the scene while `common.showBG` is 1; null for a blank one */
  runBackground: null as Picture | null,
  /** type of the lesson, and of the page, on screen */
  Lessontype: 0,
  Itemtype: 0,
  /** the learning steps that the lesson on screen offers */
  Lessonstep: null as Lessonstep | null,
  curStep: 1,
  /** the orientation that pages are laid out for, see `orientations` */
  Orient: orientations.landscape,
  /** the lesson on screen comes from a lesson file */
  isOffline: false,
})

export const activePane = () => rootWindow.panes[common.activewindow]
const visiblePanes = () => Object.values(rootWindow.panes).filter((pane) => pane !== undefined)

/** While a dialog of the window is open the screens' swipes and keys do nothing. */
export const haveOpendialog = () => rootWindow.openDialogs > 0

export function stopPanes() {
  common.stay = playStates.paused
  for (const pane of visiblePanes()) pane.stop?.()
}

/** Activates a pane, after stopping playback in all panes and saving the handwriting of the old one. */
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
