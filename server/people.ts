import type { House } from './house'
import type { Asker } from './endpoint'

/** Whether somebody may act for an account: his own, a student's of his, or as an administrator anybody's. */
export const actsFor = ({ tables }: House, asker: Asker, userid: number): boolean =>
  asker.ID !== 0 && (asker.Role === 1 || asker.ID === userid || tables.users.get(userid)?.Pid === asker.ID)
