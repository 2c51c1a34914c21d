/**
 * Media slots. A record keeps only the ID of the media record that belongs to a slot (`Picid1`, `Auid0`), and owns
 * that media record from birth; what the slot shows is added to every reply.
 */

export type PictureSlot<S extends string = ''> = {
  [K in `Picid${S}` | `Pictid${S}` | `Piclinkid${S}` | `Pictype${S}` | `Pictype${S}_0` | `Picwidth${S}` | `Picheight${S}`]: number
} & { [K in `Pictitle${S}` | `Picfilename${S}` | `Picfilename${S}_0`]: string }

/** What a reply adds to a picture slot's ID: `Picid` + suffix is the record's own column. */
export function pictureSlot<S extends string>(suffix: S) {
  return {
    /** the folder of the picture record */
    [`Pictid${suffix}`]: 0,
    /** the picture record whose file is shown, 0 its own */
    [`Piclinkid${suffix}`]: 0,
    [`Pictitle${suffix}`]: '',
    /** kind of the main file: 0 none, 1 picture, 2 video */
    [`Pictype${suffix}`]: 0,
    [`Picfilename${suffix}`]: '',
    /** kind of the small form: 0 none, 1 picture, 2 video */
    [`Pictype${suffix}_0`]: 0,
    [`Picfilename${suffix}_0`]: '',
    [`Picwidth${suffix}`]: 0,
    [`Picheight${suffix}`]: 0,
  } as Omit<PictureSlot<S>, `Picid${S}`>
}

type AudioSlot<S extends string = ''> = { [K in `Auid${S}` | `Autid${S}`]: number } & {
  [K in `Autxt${S}` | `Aufilename${S}`]: string
}

/** What a reply adds to an audio slot's ID. */
export function audioSlot<S extends string>(suffix: S) {
  return {
    [`Autid${suffix}`]: 0,
    /** the text to be spoken */
    [`Autxt${suffix}`]: '',
    [`Aufilename${suffix}`]: '',
  } as Omit<AudioSlot<S>, `Auid${S}`>
}
