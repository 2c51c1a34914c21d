import type { ServerContext } from '../db/context'
import { copyAudio, copyPicture, linkPicture } from '../media/records'

const sounds = 'SELECT a.ID, a.Filename FROM item i JOIN audio a ON a.ID IN (i.Auid, i.Auid0) WHERE i.Lid = ? AND a.Filename = ?'
const pictures = `SELECT p.ID, f.Filename FROM item i JOIN picture p ON p.ID = i.Picid JOIN picture f ON f.ID = iif(p.Linkid, p.Linkid, p.ID)
  WHERE i.Lid = ? AND f.Filename = ?`

/**
 * Puts media of other titles of the same lesson into an item. The client names them by the locations it shows; what an
 * item plays already stays as it is.
 */
export function takeMedia(context: ServerContext, id: number, wanted: Record<string, string | undefined>) {
  const { store, tables } = context
  const item = tables.items.get(id)!
  const find = (sql: string, location: string | undefined, own: number) => {
    const file = location?.split('?')[0]!.split('/').pop()
    const found = file ? (store.db.prepare(sql).all(item.Lid, file) as { ID: number }[]) : []
    return found.some(({ ID }) => ID === own) ? undefined : found[0]?.ID
  }
  for (const [location, slot] of [
    [wanted.aufilename, item.Auid],
    [wanted.aufilename0, item.Auid0],
  ] as const) {
    const sound = find(sounds, location, slot)
    if (sound) copyAudio(context, sound, slot)
  }
  const picture = find(pictures, wanted.picfilename, item.Picid)
  if (picture) (Number(wanted.piclinkid) ? linkPicture : copyPicture)(context, picture, item.Picid)
}
