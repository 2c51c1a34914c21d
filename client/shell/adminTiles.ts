import IconBooks from '~icons/ph/books-duotone'
import type { Command } from './command'

/** The tiles of the administrators' home, each leading to one of their screens. */
export const adminTiles: Command[] = [{ label: '课程目录', icon: IconBooks, to: '/homeuser' }]
