import type { Picture } from '../../records/media'
import type { ServerContext } from '../db/context'

/** Returns the URL of a stored file, or an empty text for no file. */
export const mediaUrl = (filename: string) => (filename ? `/Pictures/${filename}` : '')

/** Returns a picture record as replies carry it. */
export const withUrls = (row: Picture): Picture => ({
  ...row,
  Filename: mediaUrl(row.Filename),
  Filename_0: mediaUrl(row.Filename_0),
})

type Row = Record<string, unknown>

/**
 * Returns copies of rows that have the fields in `added` from the start, for replies to fill in. To add many fields to a large
 * record one by one takes fifty times as long.
 */
export function withPlacesFor<R extends object>(rows: readonly R[], added: object): R[] {
  const places = { ...rows[0], ...added }
  return rows.map((row) => ({ ...places, ...row }))
}

/** Copies the fields of a slot's media record into every row. `names` maps each field to its name in replies. */
function addSlotFields(
  rows: object[],
  slot: string,
  names: Record<string, string>,
  media: ReadonlyMap<unknown, Row>,
  empty: Row,
) {
  const fields = Object.entries(names)
  for (const row of rows as Row[]) {
    const medium = media.get(row[slot]) ?? empty
    for (const [field, name] of fields) row[name] = medium[field]
  }
}

/** Maps the file fields of a picture record to their names in a record that has the slot. */
export const pictureFields = (slot: string) => ({
  Type: `Pictype${slot}`,
  Filename: `Picfilename${slot}`,
  Type_0: `Pictype${slot}_0`,
  Filename_0: `Picfilename${slot}_0`,
  Width: `Picwidth${slot}`,
  Height: `Picheight${slot}`,
})
const noPicture = { ID: 0, Tid: 0, Linkid: 0, Title: '', Type: 0, Filename: '', Type_0: 0, Filename_0: '', Width: 0, Height: 0 }

/** Adds the fields of their picture slots to records. A slot is named by the suffix of its `Picid`. */
export function addPictureSlots<R extends object>({ store }: ServerContext, rows: R[], suffixes: readonly string[]): R[] {
  const ids = rows.flatMap((row) => suffixes.map((suffix) => (row as Row)[`Picid${suffix}`]))
  const sql = `SELECT ${Object.keys(noPicture).join()} FROM picture WHERE ID IN (SELECT value FROM json_each(?))`
  const found = store.db.prepare(sql).all(JSON.stringify(ids)) as (typeof noPicture)[]
  const withUrls = found.map((picture) => ({
    ...picture,
    Filename: mediaUrl(picture.Filename),
    Filename_0: mediaUrl(picture.Filename_0),
  }))
  const pictures = new Map(withUrls.map((picture) => [picture.ID, picture]))
  for (const suffix of suffixes) {
    const names = { Tid: `Pictid${suffix}`, Linkid: `Piclinkid${suffix}`, Title: `Pictitle${suffix}`, ...pictureFields(suffix) }
    addSlotFields(rows, `Picid${suffix}`, names, pictures, noPicture)
  }
  return rows
}

const noAudio = { Slot: 0, Tid: 0, Txt: '', Filename: '', Written: '' }

/** Adds the fields of their audio slots to records: those of the slot's variant in the given voice version, if it has one. */
export function addAudioSlots<R extends object>(
  { store }: ServerContext,
  rows: R[],
  suffixes: readonly string[],
  lessonaudioid = 0,
): R[] {
  const ids = JSON.stringify(rows.flatMap((row) => suffixes.map((suffix) => (row as Row)[`Auid${suffix}`])))
  const own = store.db
    .prepare(
      // What a version takes from the default voice stays there when the version gets its own sound.
      `SELECT ID AS Slot, Tid, Txt, Filename, ${lessonaudioid ? "coalesce(nullif(Written, ''), Filename) AS Written" : 'Written'}
      FROM audio WHERE ID IN (SELECT value FROM json_each(?))`,
    )
    .all(ids)
  const variants = lessonaudioid
    ? store.db
        .prepare(
          // A recording doesn't say the text that was spoken before it.
          `SELECT own.ID AS Slot, own.Tid, iif(variant.Written = '', '', variant.Txt) AS Txt, variant.Filename, variant.Written
          FROM audio variant JOIN audio own ON own.ID = variant.Alterid
          WHERE variant.Lessonaudioid = ? AND variant.Filename <> '' AND own.ID IN (SELECT value FROM json_each(?))`,
        )
        .all(lessonaudioid, ids)
    : []
  const found = [...own, ...variants] as (typeof noAudio)[]
  const audios = new Map(found.map((audio) => [audio.Slot, { ...audio, Filename: mediaUrl(audio.Filename) }]))
  for (const suffix of suffixes)
    addSlotFields(
      rows,
      `Auid${suffix}`,
      { Tid: `Autid${suffix}`, Txt: `Autxt${suffix}`, Filename: `Aufilename${suffix}`, Written: `Auwritten${suffix}` },
      audios,
      noAudio,
    )
  return rows
}
