/*
 * Lets callers list, add, change and delete scenes, and hands scene files over to their own
 * module. Reading is open to everyone, but what is found is filtered by the caller's rights before
 * it is divided into pages. Writing goes through one form reader that picks the fields by role,
 * and changes or deletions first look the scene up among those the caller owns.
 */
import type { Cartoon } from '../../records/cartoon'
import type { Body, PageQuery } from '../../records/record'
import { roles } from '../../records/user'
import { mayUseScene, ownScenes, scenesChosenFor } from '../access/scenes'
import type { ServerContext } from '../db/context'
import { administrators, authors, type Call, done, type Endpoints, everyone, refuse, transactional } from '../http/endpoint'
import { BatchedList, batchSizes } from '../http/largeReplies'
import { idsOf, int, type Keys } from '../http/values'
import { newScene, sceneProperties, scenesForReply } from './records'
import { downloadScenes, uploadScenes } from './sceneFile'

type SceneCall = Call<Body<Cartoon> & Keys<'adate'>, 'id0' | 'seq' | keyof PageQuery>

/** Endpoints for scenes. Their slots are changed through the endpoints for pictures. */
export function cartoonEndpoints(context: ServerContext): Endpoints {
  const { cartoons } = context.tables

  /** A scene that somebody else chose for the caller's students or lessons can be read by its ID, for the preview. */
  function getCartoons({ user, body, query }: SceneCall) {
    // The set is needed for a request by ID only. In a list without one `chosen` stays undefined,
    // and `mayUseScene` alone decides.
    const chosen = int(body.id) ? scenesChosenFor(context, user) : undefined
    const order = query.seq === '1' ? 'Seq DESC, ID DESC' : 'Seq, ID'
    const found = cartoons.search(body, order)
    const visible = found.filter((scene) => mayUseScene(user, scene) || chosen?.has(scene.ID))
    const scenes = new Map(visible.map((scene) => [scene.ID, scene]))
    const read = (ids: number[]) =>
      scenesForReply(
        context,
        ids.map((id) => scenes.get(id)!),
      )
    // The list gets the IDs of visible scenes only, so totals and pages don't count hidden ones.
    // The slots' fields are added in `read`, for the IDs it is given.
    return new BatchedList([...scenes.keys()], read, batchSizes.largeRows, query)
  }

  /** The dialog sends the administrators' fields for everybody, so they are dropped here. */
  function formOf({ user, body }: SceneCall, read: 'fields' | 'changes') {
    const isAdministrator = user.Role === roles.administrator
    // An author who sends `id` 777 and a public `feeid` has both ignored, since only three fields
    // are read from her form.
    const form = cartoons[read](body, isAdministrator ? ['ID', ...sceneProperties] : ['Title', 'Seq', 'Content'])
    return form.Title === '' ? refuse('请填写标题！', 'Title') : form
  }

  function insertCartoon(call: SceneCall) {
    const form = formOf(call, 'fields')
    // `formOf` refuses an empty title but lets a missing one pass, which is right for a change and
    // not for a new scene.
    if (!form.Title) refuse('请填写标题！', 'Title')
    if (form.ID && cartoons.isTaken(form.ID)) refuse('ID已存在！', 'ID')
    return done('', { id: newScene(context, call.user, form) })
  }

  function updateCartoon(call: SceneCall) {
    const { ID } = ownScenes(context, call.user, [int(call.query.id0)])[0] ?? refuse('找不到场景！')
    const form = formOf(call, 'changes')
    cartoons.update(ID, form)
    // Only an administrator's form can hold an ID. Without one, or with 0, the scene is renumbered
    // to its present ID, so it stays where it is.
    return cartoons.renumber(ID, form.ID || ID) ? done() : refuse('ID已存在！', 'ID')
  }

  function deleteCartoons({ user, body }: Call) {
    cartoons.remove(ownScenes(context, user, idsOf(body)).map(({ ID }) => ID))
    return done('删除成功！')
  }

  return {
    'cartoon/getcartoons': { roles: everyone, handler: getCartoons },
    'cartoon/insertcartoon': transactional(context, authors, insertCartoon),
    'cartoon/updatecartoon': transactional(context, authors, updateCartoon),
    'cartoon/deletecartoons': transactional(context, authors, deleteCartoons),
    'cartoon/downloadcartoon': { roles: administrators, handler: (call) => downloadScenes(context, call) },
    'cartoon/uploadcartoon': { roles: administrators, handler: (call) => uploadScenes(context, call) },
  }
}
