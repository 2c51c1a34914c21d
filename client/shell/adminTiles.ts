import IconBooks from '~icons/ph/books-duotone'
import IconBoard from '~icons/ph/chats-duotone'
import IconLessons from '~icons/ph/folders-duotone'
import IconPictures from '~icons/ph/images-duotone'
import IconSounds from '~icons/ph/music-notes-duotone'
import type { Command } from './command'

/** The tiles of the administrators' home, each leading to one of their screens. */
export const adminTiles: Command[] = [
  { label: '课程目录', icon: IconBooks, to: '/homeuser' },
  { label: '课程管理', icon: IconLessons, to: '/lessonmgmt' },
  { label: '图片管理', icon: IconPictures, to: '/picmgmt' },
  { label: '语音管理', icon: IconSounds, to: '/aumgmt' },
  { label: '提问管理', icon: IconBoard, to: '/bbsmgmt' },
]
