import type { House } from '../app'
import type { Media } from './whose'

/** Slots own the record they name, from birth to the end of the record that has the slot. */
const slots = { picture: /^(Picid\w*|Aipicid)$/, audio: /^Auid0?$/ }
/** These only refer to one: subtitles, a lesson's sound effects, references and variants. */
const mentions = { picture: /^(Vtid|Auid[cfp]|Linkid)$/, audio: /^(Alterid|Audioid)$/ }

const columns = ({ tables }: House, pattern: RegExp) =>
  Object.values(tables).flatMap(({ name, blank }) =>
    Object.keys(blank)
      .filter((field) => pattern.test(field))
      .map((field) => [name, field] as const),
  )

/** Whether a record belongs to a slot. Such a record is emptied where others are deleted. */
export const isInSlot = (house: House, media: Media, id: number) =>
  columns(house, slots[media]).some(([table, field]) =>
    house.store.db.prepare(`SELECT 1 FROM "${table}" WHERE "${field}" = ?`).get(id),
  )

function rename(house: House, pattern: RegExp, from: number, to: number) {
  for (const [table, field] of columns(house, pattern))
    house.store.db.prepare(`UPDATE "${table}" SET "${field}" = ? WHERE "${field}" = ?`).run(to, from)
}

/** Lets everything that names a record name it by its new ID. */
export function renumber(house: House, media: Media, from: number, to: number) {
  rename(house, slots[media], from, to)
  rename(house, mentions[media], from, to)
}

/** Takes a record out of subtitles and sound effects. */
export const forget = (house: House, media: Media, id: number) => rename(house, mentions[media], id, 0)
