import type { ServerContext } from '../db/context'

/** Where the browser finds a stored file. */
export const mediaUrl = (filename: string) => (filename ? `/Pictures/${filename}` : '')

type Row = Record<string, unknown>

/** Writes into every row what one of its slots shows. `names` says what replies call each field of the media record. */
function fill(rows: object[], slot: string, names: Record<string, string>, media: ReadonlyMap<unknown, Row>, none: Row) {
  const fields = Object.entries(names)
  for (const row of rows as Row[]) {
    const shown = media.get(row[slot]) ?? none
    for (const [field, name] of fields) row[name] = shown[field]
  }
}

/** What records and replies say of a slot's picture, by the names that the picture's own record uses. */
export const pictureFields = (slot: string) => ({
  Type: `Pictype${slot}`,
  Filename: `Picfilename${slot}`,
  Type_0: `Pictype${slot}_0`,
  Filename_0: `Picfilename${slot}_0`,
  Width: `Picwidth${slot}`,
  Height: `Picheight${slot}`,
})
const noPicture = { ID: 0, Tid: 0, Linkid: 0, Title: '', Type: 0, Filename: '', Type_0: 0, Filename_0: '', Width: 0, Height: 0 }

/**
 * Adds to records what their picture slots show. A slot is named by the suffix of its `Picid`.
 * A picture that refers to another (`Linkid`) shows the other's file.
 */
export function addPictureSlots<R extends object>({ store }: ServerContext, rows: R[], suffixes: readonly string[]): R[] {
  const ids = rows.flatMap((row) => suffixes.map((suffix) => (row as Row)[`Picid${suffix}`]))
  const sql = `SELECT p.ID, p.Tid, p.Linkid, p.Title, f.Type, f.Filename, f.Type_0, f.Filename_0, f.Width, f.Height
    FROM picture p JOIN picture f ON f.ID = iif(p.Linkid, p.Linkid, p.ID) WHERE p.ID IN (SELECT value FROM json_each(?))`
  const found = store.db.prepare(sql).all(JSON.stringify(ids)) as (typeof noPicture)[]
  const located = found.map((picture) => ({
    ...picture,
    Filename: mediaUrl(picture.Filename),
    Filename_0: mediaUrl(picture.Filename_0),
  }))
  const pictures = new Map(located.map((picture) => [picture.ID, picture]))
  for (const suffix of suffixes) {
    const names = { Tid: `Pictid${suffix}`, Linkid: `Piclinkid${suffix}`, Title: `Pictitle${suffix}`, ...pictureFields(suffix) }
    fill(rows, `Picid${suffix}`, names, pictures, noPicture)
  }
  return rows
}

const noSound = { Slot: 0, Tid: 0, Txt: '', Filename: '' }

/**
 * Adds what audio slots play: the slot's variant in the voice version asked for, else its own sound. The text is always the
 * slot's own: whoever saves the record writes it back there.
 */
export function addAudioSlots<R extends object>(
  { store }: ServerContext,
  rows: R[],
  suffixes: readonly string[],
  lessonaudioid = 0,
): R[] {
  const ids = JSON.stringify(rows.flatMap((row) => suffixes.map((suffix) => (row as Row)[`Auid${suffix}`])))
  const own = store.db
    .prepare('SELECT ID AS Slot, Tid, Txt, Filename FROM audio WHERE ID IN (SELECT value FROM json_each(?))')
    .all(ids)
  const variants = lessonaudioid
    ? store.db
        .prepare(
          `SELECT own.ID AS Slot, own.Tid, own.Txt, variant.Filename FROM audio variant JOIN audio own ON own.ID = variant.Alterid
          WHERE variant.Lessonaudioid = ? AND variant.Filename <> '' AND own.ID IN (SELECT value FROM json_each(?))`,
        )
        .all(lessonaudioid, ids)
    : []
  const found = [...own, ...variants] as (typeof noSound)[]
  const sounds = new Map(found.map((sound) => [sound.Slot, { ...sound, Filename: mediaUrl(sound.Filename) }]))
  for (const suffix of suffixes)
    fill(
      rows,
      `Auid${suffix}`,
      { Tid: `Autid${suffix}`, Txt: `Autxt${suffix}`, Filename: `Aufilename${suffix}` },
      sounds,
      noSound,
    )
  return rows
}
