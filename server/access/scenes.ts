// Permissions on scenes: who may see, choose and change them.
import type { cartoon } from '../../records/cartoon'
import { feeKinds } from '../../records/lesson'
import { roles } from '../../records/user'
import type { ServerContext } from '../db/context'
import { type Caller, refuse } from '../http/endpoint'

type Scene = typeof cartoon

const owns = (user: Caller, { Cid }: Scene) => user.Role === roles.administrator || (user.ID !== 0 && Cid === user.ID)

/** A scene is its creator's alone until an administrator gives it a fee kind or offers it for lesson files. */
export const mayUseScene = (user: Caller, scene: Scene) =>
  owns(user, scene) || scene.Offline === 1 || (user.ID ? scene.Feeid !== feeKinds.free : scene.Feeid === feeKinds.public)

/** Returns the IDs of the scenes that somebody has chosen for the caller, for his students or for his lessons. */
export function scenesChosenFor({ store }: ServerContext, { ID }: Caller) {
  const sql = `SELECT Cartoonid FROM selectcartoon WHERE @ID AND (Userid IN (SELECT ID FROM user WHERE ID = @ID OR Pid = @ID)
    OR Userid = 0 AND Lessonid IN (SELECT ID FROM lesson WHERE Cid = @ID))`
  return new Set(store.db.prepare(sql).pluck().all({ ID }) as number[])
}

/** Scenes are changed by their creators and by administrators. Returns those that exist. */
export function ownScenes({ tables }: ServerContext, user: Caller, ids: readonly number[]): Scene[] {
  const scenes = tables.cartoons.where({ ID: ids })
  return scenes.every((scene) => owns(user, scene)) ? scenes : refuse('没有权限修改该场景！')
}
