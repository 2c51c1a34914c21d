import { cartoonSlots } from '../../records/cartoon'
import { feeKinds } from '../../records/lesson'
import { popupSceneSlot } from '../../records/lessonstep'
import type { ServerContext } from '../db/context'
import type { Caller } from '../http/endpoint'
import type { StoredFile } from '../media/files'
import { setPictureFile } from '../media/records'
import { newScene } from '../scenes/records'
import type { Ledger } from './ledger'

/** The scenes that come with the system. They are pale and empty in the middle, where the cards stand. */
const scenes = [
  { Title: '荷塘', Content: '荷花开了，小鱼在叶子下面游。', drawing: 'scene-pond' },
  { Title: '竹林', Content: '远处有山，熊猫在竹林里。', drawing: 'scene-bamboo' },
]
/** The slots with a drawing of their own, by the ending of its name. */
const variants: Record<string, string> = { 0: '-icon', [popupSceneSlot]: '-popup' }

const sceneKey = (title: string) => `scene/${title}`
export const sceneKeys = scenes.map(({ Title }) => sceneKey(Title))

/** Adds the scenes that the store has never had. Everybody may choose them, and lesson files play with them. */
export function fillScenes(context: ServerContext, author: Caller, drawings: ReadonlyMap<string, StoredFile>, ledger: Ledger) {
  scenes.forEach(({ drawing, ...fields }, index) => {
    if (!ledger.claim(sceneKey(fields.Title))) return
    const id = newScene(context, author, { ...fields, Feeid: feeKinds.public, Offline: 1, Seq: 10 * (index + 1) })
    const scene = context.tables.cartoons.get(id)!
    for (const slot of cartoonSlots)
      setPictureFile(context, [scene[`Picid${slot}`]], drawings.get(drawing + (variants[slot] ?? ''))!)
  })
}
