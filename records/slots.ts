import { mediaKinds } from './media'

/*
 * Media slots. A record stores only the ID of the media record that belongs to a slot (`Picid1`, `Auid0`), and that
 * media record is created with it. Every reply adds the fields that describe the slot's content.
 */

export type PictureSlot<S extends string = ''> = {
  [K in `Picid${S}` | `Pictid${S}` | `Piclinkid${S}` | `Pictype${S}` | `Pictype${S}_0` | `Picwidth${S}` | `Picheight${S}`]: number
} & { [K in `Pictitle${S}` | `Picfilename${S}` | `Picfilename${S}_0`]: string }

/** Returns the fields that replies add for the picture slot `Picid` + suffix, with the values of an empty slot. */
export function pictureSlot<S extends string>(suffix: S) {
  return {
    /** the folder of the picture record */
    [`Pictid${suffix}`]: 0,
    /** the picture record whose changes this one follows, 0 for none */
    [`Piclinkid${suffix}`]: 0,
    [`Pictitle${suffix}`]: '',
    /** kind of the main file, see `mediaKinds` */
    [`Pictype${suffix}`]: mediaKinds.none as number,
    [`Picfilename${suffix}`]: '',
    /** kind of the thumbnail, see `mediaKinds` */
    [`Pictype${suffix}_0`]: mediaKinds.none as number,
    [`Picfilename${suffix}_0`]: '',
    [`Picwidth${suffix}`]: 0,
    [`Picheight${suffix}`]: 0,
  } as Omit<PictureSlot<S>, `Picid${S}`>
}

type AudioSlot<S extends string = ''> = { [K in `Auid${S}` | `Autid${S}`]: number } & {
  [K in `Autxt${S}` | `Aufilename${S}` | `Auwritten${S}`]: string
}

/** Returns the fields that replies add for the sound slot `Auid` + suffix, with the values of an empty slot. */
export function audioSlot<S extends string>(suffix: S) {
  return {
    [`Autid${suffix}`]: 0,
    /** the text to be spoken */
    [`Autxt${suffix}`]: '',
    [`Aufilename${suffix}`]: '',
    /** see `Written` of `audio` */
    [`Auwritten${suffix}`]: '',
  } as Omit<AudioSlot<S>, `Auid${S}`>
}

/** Until it is spoken, the text of a sound slot follows what is written beside it, unless the author has chosen another text. */
export const followsWriting = (text: string, isSpoken: boolean, written: string) => !isSpoken && (!text || text === written)
