import { cartoonSlots } from '../../records/cartoon'
import type { ServerContext } from '../db/context'
import type { Media } from '../access/media'

/** Slots own the record they name, from their birth to their end. */
const slots = { picture: ['Picid', 'Aipicid', ...cartoonSlots.map((slot) => `Picid${slot}`)], audio: ['Auid', 'Auid0'] }
/** These only refer to one: references, subtitles and sound effects; variants and samples. */
const mentions = { picture: ['Linkid', 'Vtid', 'Auidc', 'Auidf', 'Auidp'], audio: ['Alterid', 'Audioid'] }

const columns = ({ tables }: ServerContext, names: readonly string[]) =>
  Object.values(tables).flatMap(({ name, blank }) =>
    names.filter((field) => field in blank).map((field) => [name, field] as const),
  )

/** Which of these records belong to slots. They are emptied where others are deleted, so that something else can be put in. */
export function inSlots(context: ServerContext, media: Media, ids: readonly number[]): Set<number> {
  const list = JSON.stringify(ids)
  const found = columns(context, slots[media]).flatMap(([table, field]) =>
    context.store.db
      .prepare(`SELECT "${field}" FROM "${table}" WHERE "${field}" IN (SELECT value FROM json_each(?))`)
      .pluck()
      .all(list),
  )
  return new Set(found as number[])
}

/** Gives a record another ID, everywhere. Answers false where it is taken. */
export const renumber = ({ tables }: ServerContext, media: Media, from: number, to: number) =>
  (media === 'picture' ? tables.pictures : tables.audios).renumber(from, to, [...slots[media], ...mentions[media]])

/** Takes a deleted record out of what refers to it. */
export function forget(context: ServerContext, media: Media, id: number) {
  for (const [table, field] of columns(context, mentions[media]))
    context.store.db.prepare(`UPDATE "${table}" SET "${field}" = 0 WHERE "${field}" = ?`).run(id)
}
