import { cartoonSlots } from '../../records/cartoon'
import type { MediaTable } from '../access/media'
import type { ServerContext } from '../db/context'

/** Slots own their media record: it is created and deleted with the record that has the slot. */
const slotFields = { picture: ['Picid', 'Aipicid', ...cartoonSlots.map((slot) => `Picid${slot}`)], audio: ['Auid', 'Auid0'] }
/** These fields only refer to a media record: links, subtitles and sound effects; voice variants and samples. */
const referenceFields = { picture: ['Linkid', 'Vtid', 'Auidc', 'Auidf', 'Auidp'], audio: ['Alterid', 'Audioid'] }

/** Returns the table and field of every column that has one of these names. */
const columnsNamed = ({ tables }: ServerContext, names: readonly string[]) =>
  Object.values(tables).flatMap(({ name, blank }) =>
    names.filter((field) => field in blank).map((field) => [name, field] as const),
  )

/** Returns those of the IDs that belong to slots. Such records are emptied, not deleted, so that the slot stays usable. */
export function idsInSlots(context: ServerContext, media: MediaTable, ids: readonly number[]): Set<number> {
  const list = JSON.stringify(ids)
  const found = columnsNamed(context, slotFields[media]).flatMap(([table, field]) =>
    context.store.db
      .prepare(`SELECT "${field}" FROM "${table}" WHERE "${field}" IN (SELECT value FROM json_each(?))`)
      .pluck()
      .all(list),
  )
  return new Set(found as number[])
}

/** Changes the ID of a media record and every reference to it. Returns false if the new ID is taken. */
export const renumber = ({ tables }: ServerContext, media: MediaTable, from: number, to: number) =>
  (media === 'picture' ? tables.pictures : tables.audios).renumber(from, to, [...slotFields[media], ...referenceFields[media]])

/** Sets the references to a deleted media record to 0. */
export function clearReferences(context: ServerContext, media: MediaTable, id: number) {
  for (const [table, field] of columnsNamed(context, referenceFields[media]))
    context.store.db.prepare(`UPDATE "${table}" SET "${field}" = 0 WHERE "${field}" = ?`).run(id)
}
