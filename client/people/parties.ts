import { type Share, shareKinds } from '../../records/share'
import { common } from '../core/common'

/** Returns the parties of a new request of the signed-in user. The other side is still to be chosen. */
export function partiesOf(Askwhat: number): Partial<Share> {
  const { userID, realName } = common
  return {
    Askwhat,
    ...(Askwhat === shareKinds.give ? { Userid: 0, Realname: '' } : { Userid: userID, Realname: realName }),
    ...(Askwhat === shareKinds.receive ? { Cid: 0, Realnamec: '' } : { Cid: userID, Realnamec: realName }),
  }
}
