import { lessonstep } from '../../records/lessonstep'
import type { House } from '../house'
import { type Call, type Endpoints, everyone } from '../endpoint'
import { actsFor } from '../people'

/** What players ask for before a lesson runs. */
export function runEndpoints(house: House): Endpoints {
  const { lessonsteps } = house.tables

  /** The student's steps for the lesson, else his for every lesson, else the lesson's own, else all steps. */
  function getSteps({ user, body }: Call) {
    const [Lessonid, claimed] = [Number(body.lessonid) || 0, Number(body.userid)]
    const Userid = actsFor(house, user, claimed) ? claimed : user.ID
    const [steps] = [
      ...(Userid ? [...lessonsteps.where({ Userid, Lessonid }), ...lessonsteps.where({ Userid, Lessonid: 0 })] : []),
      ...lessonsteps.where({ Userid: 0, Lessonid }),
    ]
    return steps ?? { ...lessonstep, Lessonid }
  }

  return {
    'lessonstep/getrunlessonstep': { roles: everyone, answer: getSteps },
    'selectcartoon/getrunselectcartoons': { roles: everyone, answer: () => [] },
  }
}
