// Grants on lessons, as SQL conditions on the lesson `l` and a user's ID. Grants on other tables are only stored.
import { isLessonGrant } from '../db/tables'
import { rightRules, rightTypes } from '../../records/authorize'

/** A grant holds between its dates; a missing date sets no limit. Guests, whose ID is 0, have none. */
const hasGrant = (rule: number) => (userID: string, type: number) =>
  `l.ID IN (SELECT Did FROM authorize, (SELECT strftime('%Y-%m-%dT%H:%M:%fZ') AS now)
    WHERE Userid = ${userID} AND Userid > 0 AND Type = ${type} AND Rule = ${rule} AND ${isLessonGrant}
    AND now BETWEEN coalesce(Fdate, now) AND coalesce(Tdate, now))`

export const isAllowed = hasGrant(rightRules.allow)
export const isForbidden = hasGrant(rightRules.forbid)

/** Selects the lessons on which a grant allows the user anything. */
export const grantedLessonsSql = (userID: number) =>
  `SELECT l.ID FROM lesson l WHERE ${Object.values(rightTypes)
    .map((type) => isAllowed(String(userID), type))
    .join(' OR ')}`
