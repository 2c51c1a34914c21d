import type { Component } from 'vue'
import type { RouteLocationRaw } from 'vue-router'
import type { RoleKind } from '../../records/user'
import { common } from '../core/common'

/** A button of the toolbar, or a tile of the menu or of a home: it leads to a screen, or does something at once. */
export type Command = {
  label: string
  /** the longest of its labels, where it has several. Its place is as wide, so that its neighbours never move. */
  widest?: string
  icon: Component
  /** the roles that see it; all by default */
  roles?: readonly RoleKind[]
  when?(): boolean
  /** A mode hides it for a while, and its place in the toolbar stays empty. */
  hidden?(): boolean
  /** stands before all others in the toolbar, and is the last to leave it */
  leads?: boolean
  /** stays in the toolbar however narrow that is */
  pinned?: boolean
} & ({ to: RouteLocationRaw } | { run(): unknown; /** drawn as switched on */ on?(): boolean })

export const availableCommands = (commands: readonly Command[]) =>
  commands.filter(({ roles, when }) => (!roles || roles.includes(common.role)) && (!when || when()))
