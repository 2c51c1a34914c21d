/*
 * Defines the toolbar's commands in groups: links to screens, tools for the lesson on screen, and
 * those that give way first. The objects are created once and stay the same, so labels, icons and
 * targets that vary are getters, and conditions are functions that read `common` and the active
 * pane at each call. Most lesson tools are tested with `paneSupports`, and their action then looks
 * the pane up again. The single tools stand before `overflowTools`, which reads them while the
 * module loads, and the menu uses two of them as well.
 */
import IconBack from '~icons/ph/arrow-left-duotone'
import IconWhiteboard from '~icons/ph/chalkboard-simple-duotone'
import IconResults from '~icons/ph/chart-bar-duotone'
import IconBooks from '~icons/ph/books-duotone'
import IconDictionary from '~icons/ph/book-open-text-duotone'
import IconFiles from '~icons/ph/folder-open-duotone'
import IconFullscreen from '~icons/ph/corners-out-duotone'
import IconWindow from '~icons/ph/corners-in-duotone'
import IconRotate from '~icons/ph/device-rotate-duotone'
import IconSave from '~icons/ph/floppy-disk-duotone'
import IconPause from '~icons/ph/pause-duotone'
import IconLessons from '~icons/ph/folders-duotone'
import IconUserset from '~icons/ph/gear-six-duotone'
import IconHand from '~icons/ph/pencil-simple-line-duotone'
import IconPlay from '~icons/ph/play-duotone'
import IconShare from '~icons/ph/share-network-duotone'
import IconPlaySetting from '~icons/ph/sliders-horizontal-duotone'
import IconSplit from '~icons/ph/square-split-horizontal-duotone'
import IconFilms from '~icons/ph/film-reel-duotone'
import IconScenes from '~icons/ph/film-slate-duotone'
import IconStudents from '~icons/ph/student-duotone'
import { playStates } from '../../records/playback'
import { authors, members, roles } from '../../records/user'
import { clientKinds, common } from '../core/common'
import { toggleFullscreen } from '../core/device/fullscreen'
import { toggleOrientation } from '../core/device/orientation'
import { canSplit, playSetting, showPlaysetting } from '../core/playSetting'
import { sourceOnScreen } from '../core/lessonSource'
import { activePane, type PaneScreen, setstay } from '../core/rootWindow'
import { showUserset } from '../core/userset'
import { showWhiteboard } from '../core/whiteboard'
import type { Command } from './command'
import { back, sethand, sharelesson } from './lessonCommands'

/** The toolbar's links to screens, left to right. Players and the page designer hide them to make room for their own tools. */
export const screenLinks: Command[] = [
  { label: '课程', icon: IconBooks, roles: authors, to: '/homeuser' },
  { label: '课程', icon: IconBooks, roles: [roles.student], to: '/homekid' },
  {
    label: '课程管理',
    icon: IconLessons,
    roles: authors,
    // Read at each access, so `cid` is the user of that moment and not the one at loading.
    get to() {
      return { path: '/lessonmgmt', query: { cid: common.userID } }
    },
  },
  { label: '学生管理', icon: IconStudents, roles: authors, to: '/kidmgmt' },
  {
    label: '场景',
    icon: IconScenes,
    roles: authors,
    // A getter for the same reason: both the ID and the name follow a change of user.
    get to() {
      return { path: '/kidcartoon', query: { userid: common.userID, realname: common.realName, lid: 0, ltitle: '', from: '' } }
    },
  },
  { label: '课程电影', icon: IconFilms, roles: authors, to: '/userfilmlesson' },
  { label: '课程电影', icon: IconFilms, roles: [roles.student], to: '/kidfilmlesson' },
  { label: '字典', icon: IconDictionary, to: '/dict' },
  { label: '离线文件', icon: IconFiles, to: '/offlinefile' },
]

/**
 * Needs only a `back` member, not a lesson, so it also serves screens without `pvData`.
 */
export const backTool: Command = { label: '返回', icon: IconBack, when: () => !!activePane()?.back, run: back }

/** Returns a test of whether the active screen has a lesson and the given member. */
const paneSupports = (what: keyof PaneScreen) => () => Boolean(activePane()?.pvData && activePane()?.[what])
/**
 * Label and icon of the play button both ask this, so they can't contradict each other.
 */
const isPaused = () => common.stay === playStates.paused
/**
 * Asking for `pvData` as the member leaves a single test, that the pane has a lesson. One of the
 * two modes must be on as well.
 */
const inPlayer = () => paneSupports('pvData')() && (common.showLesson || common.showWriting)

/**
 * The parentheses matter: `&&` binds tighter than `||`, so without them `showDict` alone would be
 * enough, even with no lesson.
 */
const hasPlaySettings = () =>
  paneSupports('pvData')() && (inPlayer() || common.showItemdesign || common.showDict || common.showRecord || common.showLitem)

/** Commands for the lesson on screen. */
export const lessonTools: Command[] = [
  {
    // Names what a press will do, not the present state: 播放 while paused. Both labels have two
    // characters and take the minimum of 44 pixels, so no `widest` is needed.
    get label() {
      return isPaused() ? '播放' : '暂停'
    },
    get icon() {
      return isPaused() ? IconPlay : IconPause
    },
    when: paneSupports('start'),
    run: setstay,
    pinned: true,
  },
  { label: '手写', icon: IconHand, when: paneSupports('savehand'), run: sethand, on: () => common.hand === 1 },
  {
    label: '保存成绩',
    icon: IconSave,
    roles: members,
    when: paneSupports('saverecord'),
    // The pane may have changed since `when` was asked. If there is none, or it can't save, the
    // press does nothing.
    run: () => activePane()?.saverecord?.(),
  },
  {
    label: '播放设置',
    icon: IconPlaySetting,
    when: hasPlaySettings,
    // The wrapper keeps arguments of the caller away from `showPlaysetting`, to which the 分屏
    // command passes a tab name.
    run: () => showPlaysetting(),
    on: () => playSetting.visible,
  },
]

export const usersetTool: Command = { label: '用户设置', icon: IconUserset, roles: members, run: () => showUserset() }

export const whiteboardTool: Command = { label: '白板', icon: IconWhiteboard, run: () => showWhiteboard({ mode: 'boards' }) }

/**
 * The longer label takes 12 × 4 + 12 = 60 pixels, the shorter one 44. With `widest` set,
 * `toolWidth` counts 60 in both states, so switching never changes which tools fit.
 */
export const fullscreenTool: Command = {
  get label() {
    return common.isFullscreen ? '退出全屏' : '全屏'
  },
  widest: '退出全屏',
  get icon() {
    return common.isFullscreen ? IconWindow : IconFullscreen
  },
  // Browsers report false here where fullscreen isn't allowed, for example in a frame without that
  // permission.
  when: () => document.fullscreenEnabled,
  run: toggleFullscreen,
}

/** Commands that are the first to move into the menu, from the last one on, where the toolbar is too narrow. */
export const overflowTools: Command[] = [
  { label: '分屏', icon: IconSplit, when: canSplit, run: () => showPlaysetting('sixth') },
  { label: '查看成绩', icon: IconResults, roles: members, when: paneSupports('goResult'), run: () => activePane()?.goResult?.() },
  {
    label: '分享链接',
    icon: IconShare,
    // A lesson file hides the command only in writing mode. In the player it stays, and
    // `sharelesson` answers with an error message instead of a link.
    when: () => inPlayer() && !(common.showWriting && sourceOnScreen().isFile),
    run: sharelesson,
  },
  whiteboardTool,
  usersetTool,
  // Only the Android app can turn its screen.
  { label: '横竖屏', icon: IconRotate, when: () => common.client === clientKinds.androidApp, run: toggleOrientation },
  fullscreenTool,
]
