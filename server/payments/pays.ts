import { type Pay, payReplyFields } from '../../records/pay'
import type { Body } from '../../records/record'
import { contains } from '../../records/search'
import type { PictureSlot } from '../../records/slots'
import { roles } from '../../records/user'
import { heldLessons } from '../access/lessons'
import type { ServerContext } from '../db/context'
import { administrators, type Call, type Caller, type Endpoints, members, refuse } from '../http/endpoint'
import { BatchedList, batchSizes } from '../http/largeReplies'
import { deleteRows, idsToDelete } from '../http/rowHandlers'
import { int, type Keys, text } from '../http/values'
import { addPictureSlots } from '../media/slots'

/** Endpoints for the records of purchases. */
export function payEndpoints(context: ServerContext): Endpoints {
  const { cartoons, pays } = context.tables

  /** Returns purchases with the title and icon of the lesson or scene that was bought. */
  function paysForReply(user: Caller, rows: (typeof pays.blank)[]): Pay[] {
    const withIcons = <R extends { ID: number }>(records: R[]) =>
      new Map(addPictureSlots(context, records, ['0']).map((record) => [record.ID, record as R & PictureSlot<'0'>]))
    const bought = rows.map((row) => row.Lessonid)
    const lessonByID = withIcons(heldLessons(context, user, user.ID, bought))
    const sceneByID = withIcons(cartoons.where({ ID: rows.map((row) => row.Cartoonid) }))
    return rows.map((row) => {
      const [lesson, scene] = [lessonByID.get(row.Lessonid), sceneByID.get(row.Cartoonid)]
      return {
        ...payReplyFields,
        ...row,
        ...(lesson && {
          Ltitle: lesson.Title,
          Ltype: lesson.Type,
          Txtpic: lesson.Txtpic,
          Protect: lesson.Protect,
          Cid: lesson.Cid,
        }),
        ...(lesson && { Pictypel: lesson.Pictype0, Picfilenamel: lesson.Picfilename0 }),
        ...(scene && { Ctitle: scene.Title, Pictypec: scene.Pictype0, Picfilenamec: scene.Picfilename0 }),
      }
    })
  }

  /** Administrators search all purchases; everybody else names himself as the buyer or as the rights holder. */
  function getPays({ user, body, query }: Call<Body<Pay> & Keys<'acdate' | 'afdate' | 'atdate'>, 'valid' | 'which'>) {
    const ranges = { Cdate: body.acdate, Fdate: body.afdate, Tdate: body.atdate }
    const isParty = int(body.userid) === user.ID || int(body.ownerid) === user.ID
    if (user.Role !== roles.administrator && !isParty) refuse('没有权限！')
    const own = user.Role === roles.administrator ? 'true' : `${user.ID} IN (Userid, Ownerid)`
    const now = new Date().toISOString()
    const among = query.valid === '1' ? `${own} AND Tdate > '${now}'` : own
    const found = pays.searchIDs(body, 'ID DESC', among, ranges)
    const [ltitle, ctitle] = [text(body.ltitle), text(body.ctitle)]
    // What has been deleted since it was bought has neither a type nor a title.
    const read = (ID: number[]) =>
      paysForReply(user, pays.where({ ID }, 'ID DESC'))
        .filter(({ Ltype, Ctitle }) => (query.which !== 'lesson' || Ltype) && (query.which !== 'cartoon' || Ctitle))
        .filter(({ Ltitle, Ctitle }) => contains(Ltitle, ltitle) && contains(Ctitle, ctitle))
    return new BatchedList(found, read, batchSizes.smallRows)
  }

  /** A buyer may give up his scenes. The purchase of a lesson is also its rights holder's record of the sale. */
  function deletePays(call: Call) {
    const { ID, Role } = call.user
    const areOwnScenes = pays.where({ ID: idsToDelete(call) }).every(({ Userid, Cartoonid }) => Userid === ID && Cartoonid)
    if (Role !== roles.administrator && !areOwnScenes) refuse('没有权限！')
    return deleteRows(pays)(call)
  }

  return {
    'pay/getpays': { roles: members, handler: getPays },
    'pay/deletepay': { roles: administrators, handler: deleteRows(pays) },
    'pay/deletepays': { roles: members, handler: deletePays },
  }
}
