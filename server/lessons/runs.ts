import { lessonstep } from '../../records/lessonstep'
import type { ServerContext } from '../db/context'
import { type Call, type Endpoints, everyone } from '../http/endpoint'
import { type Keys, number } from '../http/values'
import { actsFor } from '../access/users'

/** Endpoints for the settings that a player loads before it runs a lesson. */
export function runEndpoints(context: ServerContext): Endpoints {
  const { lessonsteps } = context.tables

  /**
   * Returns the first learning steps that exist: the student's for this lesson, the student's for all lessons, the lesson's
   * own, or the default of all steps.
   */
  function getSteps({ user, body }: Call<Keys<'lessonid' | 'userid'>>) {
    const [Lessonid, requestedUser] = [number(body.lessonid), Number(body.userid)]
    const Userid = actsFor(context, user, requestedUser) ? requestedUser : user.ID
    const [steps] = [
      ...(Userid ? [...lessonsteps.where({ Userid, Lessonid }), ...lessonsteps.where({ Userid, Lessonid: 0 })] : []),
      ...lessonsteps.where({ Userid: 0, Lessonid }),
    ]
    return steps ?? { ...lessonstep, Lessonid }
  }

  return {
    'lessonstep/getrunlessonstep': { roles: everyone, handler: getSteps },
  }
}
