import type { Picture } from '../../records/media'
import { pictureSlot } from '../../records/slots'

/** What screens need of a media record, whether it comes from the library or from a slot of another record. */
export type MediaInfo = Pick<
  Picture,
  'ID' | 'Tid' | 'Title' | 'Type' | 'Filename' | 'Type_0' | 'Filename_0' | 'Linkid' | 'Width' | 'Height'
> & {
  /** The order within its folder. A picture in a slot has none. */
  Seq?: number
}

/** Returns the picture in the record's slot `Picid` + suffix. */
export function pictureInSlot(record: object, suffix = ''): MediaInfo {
  const fields = record as Record<string, never>
  return {
    ID: fields[`Picid${suffix}`]!,
    Tid: fields[`Pictid${suffix}`]!,
    Title: fields[`Pictitle${suffix}`]!,
    Type: fields[`Pictype${suffix}`]!,
    Filename: fields[`Picfilename${suffix}`]!,
    Type_0: fields[`Pictype${suffix}_0`]!,
    Filename_0: fields[`Picfilename${suffix}_0`]!,
    Linkid: fields[`Piclinkid${suffix}`]!,
    Width: fields[`Picwidth${suffix}`]!,
    Height: fields[`Picheight${suffix}`]!,
  }
}

/** Copies one slot from a reloaded record into the form, and leaves the form's other fields alone. */
export function copyPictureSlot(form: object, record: object, suffix = '') {
  for (const field of Object.keys(pictureSlot(suffix)))
    Object.assign(form, { [field]: (record as Record<string, unknown>)[field] })
}
