import { type Lessonstep, playableSettings } from '../../records/lessonstep'
import type { ServerContext } from '../db/context'
import { type Call, type Endpoints, everyone } from '../http/endpoint'
import { type Keys, number } from '../http/values'
import { withheldItems } from '../access/lessons'
import { actsFor } from '../access/users'

/**
 * Returns the learning steps by which a user plays a lesson. They are the first of these that leave him something to do: his own
 * for this lesson, his own for all lessons, the lesson's, and the default of all steps.
 */
export function stepsFor(context: ServerContext, Userid: number, Lessonid: number): Lessonstep {
  const { store, tables } = context
  const pairs = [
    ...(Userid
      ? [
          { Userid, Lessonid },
          { Userid, Lessonid: 0 },
        ]
      : []),
    { Userid: 0, Lessonid },
  ]
  const type = tables.lessons.get(Lessonid)?.Type ?? 0
  const found = pairs.flatMap((pair) => tables.lessonsteps.where({ ...pair, Draft: 0 }))
  const answered = store.db.prepare('SELECT DISTINCT Pid FROM item WHERE Lid = ? AND Pid > 0').pluck().all(Lessonid) as number[]
  const user = tables.users.get(Userid)
  const withheld = user ? withheldItems(context, user) : []
  return playableSettings(
    found,
    type,
    answered.some((id) => !withheld.includes(id)),
  )
}

/** Endpoints for the settings that a player loads before it runs a lesson. */
export function runEndpoints(context: ServerContext): Endpoints {
  function getSteps({ user, body }: Call<Keys<'lessonid' | 'userid'>>) {
    const requestedUser = Number(body.userid)
    return stepsFor(context, actsFor(context, user, requestedUser) ? requestedUser : user.ID, number(body.lessonid))
  }

  return {
    'lessonstep/getrunlessonstep': { roles: everyone, handler: getSteps },
  }
}
