import IconFiles from '~icons/ph/folder-open-duotone'
import IconSignIn from '~icons/ph/sign-in-duotone'
import IconSignOut from '~icons/ph/sign-out-duotone'
import IconAccount from '~icons/ph/user-circle-duotone'
import IconRegister from '~icons/ph/user-plus-duotone'
import type { Command } from './command'
import { exit } from './exit'

/** The tiles of the main menu. */
export const menu: Command[] = [
  { label: '登录', icon: IconSignIn, roles: [0], to: '/login' },
  { label: '注册', icon: IconRegister, roles: [0], to: '/register' },
  { label: '我的账号', icon: IconAccount, roles: [1, 2, 3], to: '/account' },
  { label: '离线文件', icon: IconFiles, to: '/offlinefile' },
  { label: '退出登录', icon: IconSignOut, roles: [1, 2, 3], run: exit },
]
