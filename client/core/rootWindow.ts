import { type Component, reactive, shallowReactive } from 'vue'
import type { Cartoon } from '../../records/cartoon'
import { type Lesson, orientations } from '../../records/lesson'
import type { Lessonstep } from '../../records/lessonstep'
import type { Picture } from '../../records/media'
import { playStates } from '../../records/playback'
import { common, type PaneName } from './common'

/** The names by which the play settings and the toolbar know the screens that show a lesson. */
export type ScreenName = PlayerName | 'itemdesign' | 'itemmgmt' | 'itemmgmt0' | 'showrecord' | 'showlitem'
export type PlayerName = 'showlessonread' | 'showlessonreme' | 'showlessoncalc' | 'showlessonsort' | 'showlessonrela' | 'dict'

/** What a screen in a pane offers to the window and to dialogs. The toolbar hides the buttons for members that it lacks. */
export interface PaneScreen {
  /**
   * Its name, by which the play settings choose their rows. Screens read what is set there (`scale`, `showSN`, `Fontcolor`,
   * `staytiemL`, `top0` and so on) from `common`.
   */
  myself: ScreenName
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
  /** Reloads the lesson in a voice version and sets `rootWindow.Lessonaudioid`. Players pass on that of `useOpenLesson`. */
  changeVoice?(id: number): Promise<void>
  reader?: ReaderControls
  /** extra toolbar buttons while the screen is active */
  commands?: readonly PaneCommand[]
  /** the same for buttons that are needed less often than those for playing, and stand after them */
  moreCommands?: readonly PaneCommand[]
}

/** What the play settings need of the reading player in a pane. */
export interface ReaderControls {
  /** Returns the seconds that the current page and the current element wait by themselves. */
  staytimes(): { page: number; element: number }
  /** Starts the countdowns of the lesson, the page and the element again from the set counts. */
  restartRepeats(): void
  /** go to the neighbouring element, or on a page without any to the neighbouring page */
  previous(): void
  next(): void
  readAgain(): void
  previousPage(): void
  nextPage(): void
  /** Brings the linked panes to the pages that go with this pane's. */
  turnLinkedPanes(): void
}

export interface PaneCommand {
  label: string
  icon: Component
  run(): unknown
  /** offered only while this holds */
  when?(): boolean
  /** A mode hides it for a while, and its place stays empty, so that no other button comes under the finger. */
  hidden?(): boolean
  /** Stands before all others. It is hidden most of the time, and there its empty place is no gap. */
  leads?: boolean
  /** drawn as switched on */
  on?(): boolean
}

/** The state of the window: its panes, what their screens report, and how many dialogs are open. */
export const rootWindow = reactive({
  panes: shallowReactive<Partial<Record<PaneName, PaneScreen>>>({}),
  /** number of open dialogs */
  openDialogs: 0,
  /** number of open questions, for whose answers running work may wait */
  openQuestions: 0,
  /** background pictures and videos in a random order */
  pvBackground: [] as Picture[],
  /** the scenes to choose from for the lesson on screen, and the one that runs */
  pvCartoon: [] as Cartoon[],
  runCartoon: null as Cartoon | null,
  /** the background chosen in the user settings, null for a blank one; see `chosenBackground` and `screenBackground` */
  runBackground: undefined as Picture | null | undefined,
  /** type of the lesson, and of the page, on screen */
  Lessontype: 0,
  Itemtype: 0,
  /** the learning steps that the lesson on screen offers */
  offeredSteps: null as Lessonstep | null,
  curStep: 1,
  /** the orientation that pages are laid out for, see `orientations` */
  Orient: orientations.landscape,
  /** the voice version of the lesson on screen, 0 its default voice */
  Lessonaudioid: 0,
})

export const activePane = () => rootWindow.panes[common.activewindow]
export const visiblePanes = () => Object.values(rootWindow.panes).filter((pane) => pane !== undefined)

/** While a dialog of the window is open the screens' swipes and keys do nothing. */
export const haveOpendialog = () => rootWindow.openDialogs > 0

export function stopPanes() {
  common.stay = playStates.paused
  for (const pane of visiblePanes()) pane.stop?.()
}

/** Starts or pauses automatic playback. */
export function setstay() {
  const playing = common.stay === playStates.playing
  stopPanes()
  if (playing) return
  common.stay = playStates.playing
  activePane()?.start?.()
}

/** Activates a pane, after stopping playback in all panes and saving the handwriting of the old one. */
export async function setActivePane(name: PaneName) {
  if (name === common.activewindow) return
  stopPanes()
  try {
    await activePane()?.savehand?.()
  } finally {
    common.activewindow = name
  }
}
