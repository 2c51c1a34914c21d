import IconBooks from '~icons/ph/books-duotone'
import IconDepts from '~icons/ph/tree-structure-duotone'
import IconShares from '~icons/ph/share-network-duotone'
import IconUsers from '~icons/ph/users-duotone'
import IconBoard from '~icons/ph/chats-duotone'
import IconLessons from '~icons/ph/folders-duotone'
import IconPictures from '~icons/ph/images-duotone'
import IconScenes from '~icons/ph/film-slate-duotone'
import IconSounds from '~icons/ph/music-notes-duotone'
import IconVisits from '~icons/ph/footprints-duotone'
import IconPlays from '~icons/ph/clock-counter-clockwise-duotone'
import IconSystem from '~icons/ph/sliders-duotone'
import IconGrants from '~icons/ph/key-duotone'
import IconPurchases from '~icons/ph/receipt-duotone'
import IconAlipay from '~icons/ph/wallet-duotone'
import IconWxpay from '~icons/ph/wechat-logo-duotone'
import IconVoice from '~icons/ph/user-sound-duotone'
import type { Command } from './command'

/** The tiles of the administrators' home, each leading to one of their screens. */
export const adminTiles: Command[] = [
  { label: '课程目录', icon: IconBooks, to: '/homeuser' },
  { label: '课程管理', icon: IconLessons, to: '/lessonmgmt' },
  { label: '场景管理', icon: IconScenes, to: '/cartoonmgmt' },
  { label: '图片管理', icon: IconPictures, to: '/picmgmt' },
  { label: '语音管理', icon: IconSounds, to: '/aumgmt' },
  { label: '声音复刻', icon: IconVoice, to: '/timbremgmt' },
  { label: '用户管理', icon: IconUsers, to: '/usermgmt' },
  { label: '机构管理', icon: IconDepts, to: '/deptmgmt' },
  { label: '提问管理', icon: IconBoard, to: '/bbsmgmt' },
  { label: '访问记录', icon: IconVisits, to: '/logmgmt' },
  { label: '课程记录', icon: IconPlays, to: '/logmgmt0' },
  { label: '系统配置', icon: IconSystem, to: '/sysmgmt' },
  { label: '数据授权', icon: IconGrants, to: '/authorizemgmt' },
  { label: '共享查询', icon: IconShares, to: '/sharemgmt' },
  { label: '支付查询', icon: IconPurchases, to: '/paymgmt' },
  { label: '支付查询\n支付宝', icon: IconAlipay, to: '/alipaymgmt' },
  { label: '支付查询\n微信', icon: IconWxpay, to: '/wxpaymgmt' },
]
