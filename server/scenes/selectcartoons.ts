/*
 * Keeps the choices that connect a scene with a user and a lesson, where 0 stands for everybody or
 * for all lessons. Authors list, add and delete choices for a pair they are permitted, while
 * anyone may ask for the scenes to play. Choices hold just the scene's ID, so replies look the
 * scenes up and merge their fields in.
 */
import type { Selectcartoon } from '../../records/cartoon'
import type { Body } from '../../records/record'
import { contains } from '../../records/search'
import { mayPlay } from '../access/lessons'
import { mayUseScene } from '../access/scenes'
import { checkKeepsSettings } from '../access/students'
import { actsFor } from '../access/users'
import type { ServerContext } from '../db/context'
import { authors, type Call, done, type Endpoints, everyone, refuse, transactional } from '../http/endpoint'
import { idsOf, int, type Keys, text } from '../http/values'
import { checkPairExists, permittedPair } from '../students/pairs'
import { scenesForReply } from './records'

type ChoiceCall = Call<Body<Selectcartoon> & Keys<'ids'>>

/** Endpoints for the choices of scenes. A scene is chosen at most once for each pair of user and lesson. */
export function selectcartoonEndpoints(context: ServerContext): Endpoints {
  const { cartoons, selectcartoons } = context.tables

  // Looking the scenes up by a list of IDs gives each scene once, even if several choices name it.
  const scenesOf = (choices: readonly Pick<Selectcartoon, 'Cartoonid'>[]) =>
    scenesForReply(context, cartoons.where({ ID: choices.map(({ Cartoonid }) => Cartoonid) }))

  function getChoices(call: ChoiceCall) {
    const choices = selectcartoons.where(permittedPair(context, call))
    const byScene = new Map(choices.map((choice) => [choice.Cartoonid, choice]))
    // The title is the scene's, so the filter on `ctitle` runs after the lookup. In the reply `ID`
    // is the choice's own, which is what the deletion by IDs expects.
    return scenesOf(choices)
      .filter(({ Title }) => contains(Title, text(call.body.ctitle)))
      .map(({ ID, Title, Pictype0, Picfilename0 }) => ({ ...byScene.get(ID), Ctitle: Title, Pictype0, Picfilename0 }))
  }

  /** Returns the scenes chosen for the user in this lesson, for him in all lessons, and for everybody in this lesson. */
  function getScenesToPlay({ user, body }: ChoiceCall) {
    const Lessonid = int(body.lessonid)
    // Whoever may not act for the requested user gets his own choices instead of a refusal. For a
    // guest the ID is 0, and the first search below is left out.
    const Userid = actsFor(context, user, int(body.userid)) ? int(body.userid) : user.ID
    const choices = [
      ...(Userid ? selectcartoons.where({ Userid, Lessonid: [Lessonid, 0] }) : []),
      ...(mayPlay(context, user, [Lessonid]) ? selectcartoons.where({ Userid: 0, Lessonid }) : []),
    ]
    // Here `ID` remains the scene's, unlike in the list of choices.
    return scenesOf(choices).map((scene) => ({ ...scene, Cartoonid: scene.ID, Ctitle: scene.Title }))
  }

  function choose(call: ChoiceCall) {
    const pair = permittedPair(context, call)
    checkPairExists(context, pair)
    for (const Cartoonid of idsOf(call.body.ids)) {
      const scene = cartoons.get(Cartoonid)
      if (!scene || !mayUseScene(call.user, scene)) refuse('找不到场景！')
      // Searching before each insertion keeps the choice unique, also when `ids` names a scene
      // twice or it was chosen earlier.
      if (!selectcartoons.ids({ ...pair, Cartoonid }).length) selectcartoons.insert({ ...pair, Cartoonid, Cid: call.user.ID })
    }
    return done()
  }

  function remove({ user }: Call, choices: readonly Pick<Selectcartoon, 'ID' | 'Userid' | 'Lessonid'>[]) {
    // Every choice is checked before the first is removed, so a refusal for one of them leaves all
    // in place.
    for (const choice of choices) checkKeepsSettings(context, user, choice)
    selectcartoons.remove(choices.map(({ ID }) => ID))
    return done('删除成功！')
  }

  // One deletion finds the choice by its pair and scene, the other by IDs. Both end in `remove`,
  // so its check applies to either.
  return {
    'selectcartoon/getselectcartoons': { roles: authors, handler: getChoices },
    'selectcartoon/getrunselectcartoons': { roles: everyone, handler: getScenesToPlay },
    'selectcartoon/insertselectcartoon': transactional(context, authors, choose),
    'selectcartoon/deleteselectcartoon': transactional(context, authors, (call: ChoiceCall) =>
      remove(call, selectcartoons.where({ ...permittedPair(context, call), Cartoonid: int(call.body.cartoonid) })),
    ),
    'selectcartoon/deleteselectcartoons': transactional(context, authors, (call: Call) =>
      remove(call, selectcartoons.where({ ID: idsOf(call.body) })),
    ),
  }
}
