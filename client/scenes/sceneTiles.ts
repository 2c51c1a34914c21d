import type { Cartoon } from '../../records/cartoon'
import { getCartoonList } from '../core/api/cartoon'
import { getSelectcartoonList, type Pair } from '../core/api/selectcartoon'
import { common } from '../core/common'

/** The scenes already chosen, the user's own, or those of a fee kind. */
export type SceneTab = 'chosen' | 'custom' | number

export interface SceneTile extends Pick<Cartoon, 'ID' | 'Title' | 'Pictype0' | 'Picfilename0'> {
  /** the ID of the scene's choice, if it is chosen */
  choiceID?: number
}

/** Returns the scenes of a tab whose titles contain `title`. */
export async function loadSceneTiles(tab: SceneTab, pair: Pair, title: string): Promise<SceneTile[]> {
  if (tab === 'chosen') {
    const choices = await getSelectcartoonList({ ...pair, ctitle: title })
    return choices.map((choice) => ({ ...choice, ID: choice.Cartoonid, Title: choice.Ctitle, choiceID: choice.ID }))
  }
  const [choices, scenes] = await Promise.all([
    getSelectcartoonList({ ...pair, ctitle: '' }),
    getCartoonList(tab === 'custom' ? { cid: common.userID, title } : { feeid: tab, title }),
  ])
  const choiceIDs = new Map(choices.map(({ ID, Cartoonid }) => [Cartoonid, ID]))
  return scenes.map((scene) => ({ ...scene, choiceID: choiceIDs.get(scene.ID) }))
}
