import { leavesSteps, type Lessonstep, lessonstep } from '../../records/lessonstep'
import type { ServerContext } from '../db/context'
import { type Call, type Endpoints, everyone } from '../http/endpoint'
import { type Keys, number } from '../http/values'
import { actsFor } from '../access/users'

/**
 * Returns the learning steps by which a user plays a lesson. They are the first of these that leave it something to do: his own
 * for this lesson, his own for all lessons, the lesson's, and the default of all steps.
 */
export function stepsFor({ tables }: ServerContext, Userid: number, Lessonid: number): Lessonstep {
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
  return found.find((settings) => leavesSteps(type, settings)) ?? { ...lessonstep, Lessonid }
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
