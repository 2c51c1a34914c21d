import IconBack from '~icons/ph/arrow-left-duotone'
import IconResults from '~icons/ph/chart-bar-duotone'
import IconBooks from '~icons/ph/books-duotone'
import IconFullscreen from '~icons/ph/corners-out-duotone'
import IconWindow from '~icons/ph/corners-in-duotone'
import IconRotate from '~icons/ph/device-rotate-duotone'
import IconSave from '~icons/ph/floppy-disk-duotone'
import IconPause from '~icons/ph/pause-duotone'
import IconLessons from '~icons/ph/folders-duotone'
import IconHand from '~icons/ph/pencil-simple-line-duotone'
import IconPlay from '~icons/ph/play-duotone'
import IconShare from '~icons/ph/share-network-duotone'
import { common } from '../core/common'
import { toggleFullscreen } from '../core/device/fullscreen'
import { turn } from '../core/device/orientation'
import { activePane, type PaneScreen } from '../core/rootWindow'
import type { Command } from './command'
import { back, sethand, setstay, sharelesson } from './lessonCommands'

/** Screens that the toolbar leads to, left to right. Players and the page designer keep the place for tools of their own. */
export const screens: Command[] = [
  { label: '课程', icon: IconBooks, roles: [1, 2], to: '/homeuser' },
  {
    label: '课程管理',
    icon: IconLessons,
    roles: [1, 2],
    get to() {
      return { path: '/lessonmgmt', query: { cid: common.userID } }
    },
  },
]

export const backTool: Command = { label: '返回', icon: IconBack, when: () => !!activePane()?.back, run: back }

/** Whether the screen in the active pane has a lesson, and can do this with it. */
const offers = (what: keyof PaneScreen) => () => Boolean(activePane()?.pvData && activePane()?.[what])
const playing = () => offers('pvData')() && (common.showLesson || common.showdict)

/** What can be done with the lesson on screen. */
export const lessonTools: Command[] = [
  {
    get label() {
      return common.stay ? '播放' : '暂停'
    },
    get icon() {
      return common.stay ? IconPlay : IconPause
    },
    when: offers('start'),
    run: setstay,
  },
  { label: '手写', icon: IconHand, when: offers('savehand'), run: sethand, on: () => common.hand === 1 },
]

/** What a phone has no room for: there it stands in the menu. */
export const furtherTools: Command[] = [
  { label: '保存成绩', icon: IconSave, roles: [1, 2, 3], when: offers('saverecord'), run: () => activePane()?.saverecord?.() },
  { label: '查看成绩', icon: IconResults, roles: [1, 2, 3], when: offers('goResult'), run: () => activePane()?.goResult?.() },
  { label: '分享链接', icon: IconShare, when: playing, run: sharelesson },
  // Only the Android app can turn its screen.
  { label: '横竖屏', icon: IconRotate, when: () => common.client === 1, run: turn },
  {
    get label() {
      return common.isFullscreen ? '退出全屏' : '全屏'
    },
    get icon() {
      return common.isFullscreen ? IconWindow : IconFullscreen
    },
    when: () => document.fullscreenEnabled,
    run: toggleFullscreen,
  },
]
