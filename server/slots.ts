import type { House } from './app'

/** Where the browser finds a stored file. */
export const locationOf = (filename: string) => (filename ? `/Pictures/${filename}` : '')

type Row = Record<string, unknown>

interface ShownPicture {
  ID: number
  Tid: number
  Linkid: number
  Title: string
  Type: number
  Filename: string
  Type_0: number
  Filename_0: string
  Width: number
  Height: number
}

/**
 * Adds to records what their picture slots show. A slot is named by the suffix of its `Picid`.
 * A picture that refers to another (`Linkid`) shows the other's file.
 */
export function showPictures<R extends object>({ store }: House, rows: R[], suffixes: readonly string[]): R[] {
  const ids = rows.flatMap((row) => suffixes.map((suffix) => (row as Row)[`Picid${suffix}`]))
  const sql = `SELECT p.ID, p.Tid, p.Linkid, p.Title, f.Type, f.Filename, f.Type_0, f.Filename_0, f.Width, f.Height
    FROM picture p JOIN picture f ON f.ID = iif(p.Linkid, p.Linkid, p.ID) WHERE p.ID IN (SELECT value FROM json_each(?))`
  const shown = new Map(
    (store.db.prepare(sql).all(JSON.stringify(ids)) as ShownPicture[]).map((picture) => [picture.ID, picture]),
  )
  for (const row of rows as Row[]) {
    for (const suffix of suffixes) {
      const picture = shown.get(row[`Picid${suffix}`] as number)
      row[`Pictid${suffix}`] = picture?.Tid ?? 0
      row[`Piclinkid${suffix}`] = picture?.Linkid ?? 0
      row[`Pictitle${suffix}`] = picture?.Title ?? ''
      row[`Pictype${suffix}`] = picture?.Type ?? 0
      row[`Picfilename${suffix}`] = locationOf(picture?.Filename ?? '')
      row[`Pictype${suffix}_0`] = picture?.Type_0 ?? 0
      row[`Picfilename${suffix}_0`] = locationOf(picture?.Filename_0 ?? '')
      row[`Picwidth${suffix}`] = picture?.Width ?? 0
      row[`Picheight${suffix}`] = picture?.Height ?? 0
    }
  }
  return rows
}

interface ShownAudio {
  Slot: number
  Tid: number
  Txt: string
  Filename: string
}

/** Adds what audio slots play: the slot's variant in the voice version asked for, else its own sound. */
export function showAudios<R extends object>({ store }: House, rows: R[], suffixes: readonly string[], lessonaudioid = 0): R[] {
  const ids = JSON.stringify(rows.flatMap((row) => suffixes.map((suffix) => (row as Row)[`Auid${suffix}`])))
  const own = store.db
    .prepare('SELECT ID AS Slot, Tid, Txt, Filename FROM audio WHERE ID IN (SELECT value FROM json_each(?))')
    .all(ids)
  const variants = lessonaudioid
    ? store.db
        .prepare(
          `SELECT Alterid AS Slot, Tid, Txt, Filename FROM audio
          WHERE Lessonaudioid = ? AND Filename <> '' AND Alterid IN (SELECT value FROM json_each(?))`,
        )
        .all(lessonaudioid, ids)
    : []
  const shown = new Map(([...own, ...variants] as ShownAudio[]).map((sound) => [sound.Slot, sound]))
  for (const row of rows as Row[]) {
    for (const suffix of suffixes) {
      const sound = shown.get(row[`Auid${suffix}`] as number)
      row[`Autid${suffix}`] = sound?.Tid ?? 0
      row[`Autxt${suffix}`] = sound?.Txt ?? ''
      row[`Aufilename${suffix}`] = locationOf(sound?.Filename ?? '')
    }
  }
  return rows
}
