import { feeKinds } from './lesson'
import { mediaKinds } from './media'
import { type PictureSlot, pictureSlot } from './slots'

/** A scene's pictures: 0 its icon, 1 to 8 behind the learning steps, 9 behind the answer popup, 10 fill in, 11 sort, 12 relate. */
export const cartoonSlots = ['0', '1', '2', '3', '4', '5', '6', '7', '8', '9', '10', '11', '12'] as const
type Slot = (typeof cartoonSlots)[number]

/** A scene: the backgrounds of the screens of a lesson while it is played. */
export const cartoon = {
  ID: 0,
  Cid: 0,
  Title: '',
  /** see `feeKinds` */
  Feeid: feeKinds.free as number,
  /** 1: played with lessons from files */
  Offline: 0,
  Seq: 0,
  Content: '',
  Cdate: null as string | null,
  ...(Object.fromEntries(cartoonSlots.map((slot) => [`Picid${slot}`, 0])) as Record<`Picid${Slot}`, number>),
}

/** The fields that replies add: each slot's picture, and its size in pixels. */
export const cartoonReplyFields = Object.assign(
  {},
  ...cartoonSlots.map((slot) => ({ ...pictureSlot(slot), [`Width${slot}`]: 0, [`Height${slot}`]: 0 })),
) as Omit<PictureSlot<Slot>, `Picid${Slot}`> & Record<`Width${Slot}` | `Height${Slot}`, number>

export type Cartoon = typeof cartoon &
  typeof cartoonReplyFields & {
    /** scenes to be played: the title again */
    Ctitle?: string
  }

/** A scene chosen for a user (0 everybody) and a lesson (0 every lesson). */
export const selectcartoon = { ID: 0, Cid: 0, Userid: 0, Lessonid: 0, Cartoonid: 0 }

/** The fields that replies add: the scene's title and icon. */
export const selectcartoonReplyFields = { Ctitle: '', Pictype0: mediaKinds.none as number, Picfilename0: '' }

export type Selectcartoon = typeof selectcartoon & typeof selectcartoonReplyFields
