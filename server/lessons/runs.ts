import { lessonstep } from '../../records/lessonstep'
import type { ServerContext } from '../db/context'
import { type Call, type Endpoints, everyone } from '../http/endpoint'
import { actsFor } from '../access/users'

/** What players ask for before a lesson runs. */
export function runEndpoints(context: ServerContext): Endpoints {
  const { lessonsteps } = context.tables

  /** The student's steps for the lesson, else his for every lesson, else the lesson's own, else all steps. */
  function getSteps({ user, body }: Call) {
    const [Lessonid, claimed] = [Number(body.lessonid) || 0, Number(body.userid)]
    const Userid = actsFor(context, user, claimed) ? claimed : user.ID
    const [steps] = [
      ...(Userid ? [...lessonsteps.where({ Userid, Lessonid }), ...lessonsteps.where({ Userid, Lessonid: 0 })] : []),
      ...lessonsteps.where({ Userid: 0, Lessonid }),
    ]
    return steps ?? { ...lessonstep, Lessonid }
  }

  return {
    'lessonstep/getrunlessonstep': { roles: everyone, handler: getSteps },
    'selectcartoon/getrunselectcartoons': { roles: everyone, handler: () => [] },
  }
}
