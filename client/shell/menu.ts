/*
 * Describes the tiles of the main menu as data: each leads to a route or runs a function, and may
 * carry roles and a condition that `availableCommands` can test. The array is built once, when the
 * module loads, so what depends on the user or the active pane sits in functions and a getter that
 * read the shared state when asked. A label may occur twice with different roles, which gives
 * guests and members different actions under one name.
 */
import IconResults from '~icons/ph/chart-bar-duotone'
import IconFiles from '~icons/ph/folder-open-duotone'
import IconGif from '~icons/ph/gif-duotone'
import IconVoice from '~icons/ph/user-sound-duotone'
import IconWaveform from '~icons/ph/waveform-duotone'
import IconDepts from '~icons/ph/tree-structure-duotone'
import IconShares from '~icons/ph/share-network-duotone'
import IconClasses from '~icons/ph/chalkboard-teacher-duotone'
import IconRefresh from '~icons/ph/arrows-clockwise-duotone'
import IconAsk from '~icons/ph/chat-circle-dots-duotone'
import IconComplain from '~icons/ph/megaphone-duotone'
import IconSales from '~icons/ph/receipt-duotone'
import IconSignIn from '~icons/ph/sign-in-duotone'
import IconSignOut from '~icons/ph/sign-out-duotone'
import IconAccount from '~icons/ph/user-circle-duotone'
import IconRegister from '~icons/ph/user-plus-duotone'
import IconStudents from '~icons/ph/student-duotone'
import { clientKinds, common } from '../core/common'
import { administrators, authors, members, roles } from '../../records/user'
import { activePane } from '../core/rootWindow'
import { notifyError, notifySuccess } from '../kit/messages'
import type { Opener } from '../play/backRoutes'
import type { Command } from './command'
import { exit } from './exit'
import { usersetTool, whiteboardTool } from './tools'

/** Fetches pictures and sounds anew. The page isn't reloaded, which would close the open lesson files. */
function refresh() {
  // Nothing is loaded in this function; it only changes the shared string to the current time in
  // milliseconds, so a later call gives another value.
  common.randstr = String(Date.now())
  // This appears at once and doesn't wait for a picture or sound to arrive.
  notifySuccess('刷新成功！')
}

const onWindows = () => common.client === clientKinds.windows

/** The tiles of the main menu. */
export const menu: Command[] = [
  { label: '登录', icon: IconSignIn, roles: [roles.guest], to: '/login' },
  { label: '注册', icon: IconRegister, roles: [roles.guest], to: '/register' },
  { label: '我的账号', icon: IconAccount, roles: members, to: '/account' },
  { ...usersetTool, when: () => !common.showLesson },
  { label: '学生管理', icon: IconStudents, roles: authors, to: '/kidmgmt' },
  { label: '机构管理', icon: IconDepts, roles: authors, to: '/deptmgmt' },
  { label: '我的班级', icon: IconClasses, roles: members, to: '/sharefolder' },
  { label: '共享', icon: IconShares, roles: administrators, to: '/sharemgmt' },
  {
    label: '查看成绩',
    icon: IconResults,
    roles: members,
    // A player may have a command of this name for its own lesson.
    when: () => !activePane()?.goResult,
    // A getter, because a plain object would keep the `userID` and `realName` of the moment when
    // the module loaded. Copying this tile with a spread would fix them in the same way.
    get to() {
      return {
        path: '/kidrecord',
        query: { userid: common.userID, realname: common.realName, lid: 0, ltitle: '', from: 'home' satisfies Opener },
      }
    },
  },
  { label: '离线文件', icon: IconFiles, to: '/offlinefile' },
  { label: '音频剪辑', icon: IconWaveform, when: onWindows, to: '/audiocut' },
  { label: '视频转GIF', icon: IconGif, when: onWindows, to: '/video2gif' },
  { label: '声音复刻', icon: IconVoice, roles: authors, to: '/timbremgmt' },
  whiteboardTool,
  { label: '支付查询', icon: IconSales, roles: members, to: '/paymgmt0' },
  { label: '提问', icon: IconAsk, roles: members, to: '/bbsList' },
  { label: '投诉举报', icon: IconComplain, roles: members, to: '/bbsList' },
  {
    label: '投诉举报',
    icon: IconComplain,
    roles: [roles.guest],
    // A guest stays where he is and gets a message, whereas the members' tile of the same label
    // leads to `/bbsList`.
    run: () => notifyError('请先注册，以便我们能够联系到您，解决您提出的问题！'),
  },
  { label: '刷新', icon: IconRefresh, run: refresh },
  { label: '退出登录', icon: IconSignOut, roles: members, run: exit },
]
