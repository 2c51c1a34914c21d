import type { Picture } from '../../records/media'
import { pictureSlot } from '../../records/slots'

/** A media record as screens show it: one of the library, or what a record has in one of its slots. */
export type MediaInfo = Pick<Picture, 'ID' | 'Tid' | 'Title' | 'Type' | 'Filename' | 'Type_0' | 'Filename_0' | 'Linkid'> & {
  /** its place in its folder; what stands in a slot has none */
  Seq?: number
}

/** What a record shows in the slot `Picid` + suffix. */
export function pictureInSlot(record: object, suffix = ''): MediaInfo {
  const of = record as Record<string, never>
  return {
    ID: of[`Picid${suffix}`]!,
    Tid: of[`Pictid${suffix}`]!,
    Title: of[`Pictitle${suffix}`]!,
    Type: of[`Pictype${suffix}`]!,
    Filename: of[`Picfilename${suffix}`]!,
    Type_0: of[`Pictype${suffix}_0`]!,
    Filename_0: of[`Picfilename${suffix}_0`]!,
    Linkid: of[`Piclinkid${suffix}`]!,
  }
}

/** Takes over what a record read anew shows in a slot. All else stays as it was typed. */
export function copyPictureSlot(form: object, record: object, suffix = '') {
  for (const field of Object.keys(pictureSlot(suffix)))
    Object.assign(form, { [field]: (record as Record<string, unknown>)[field] })
}
