import type { ServerContext } from '../db/context'
import type { Call } from '../http/endpoint'
import { ensureVoiceVariant } from '../media/audios'
import { copyAudio, copyPicture, linkPicture } from '../media/records'

/** The query keys that name media to reuse, by their URLs. With `piclinkid` the picture is linked instead of copied. */
export type ReuseKey = 'aufilename' | 'aufilename0' | 'picfilename' | 'piclinkid'

/** Of a sound that several voices share, the default one comes first. */
const audiosByFilename = `SELECT a.ID, a.Lessonaudioid FROM item i
  JOIN audio a ON a.ID IN (i.Auid, i.Auid0) OR a.Alterid IN (i.Auid, i.Auid0) AND a.Lessonaudioid > 0
  WHERE i.Lid = ? AND a.Filename = ? ORDER BY a.Lessonaudioid`
const picturesByFilename = `SELECT p.ID FROM item i JOIN picture p ON p.ID = i.Picid WHERE i.Lid = ? AND p.Filename = ?`

/**
 * Fills an item's slots with media of other items of the same lesson, a sound in the voice that it has there. A slot that already has
 * the file is not changed.
 */
export function reuseMedia(context: ServerContext, itemID: number, query: Call<unknown, ReuseKey>['query']) {
  const { store, tables } = context
  const item = tables.items.get(itemID)!
  const findSource = (sql: string, url: string | undefined, slotID: number) => {
    const filename = url?.split('?')[0]!.split('/').pop()
    const sources = filename ? (store.db.prepare(sql).all(item.Lid, filename) as { ID: number; Lessonaudioid?: number }[]) : []
    return sources.some(({ ID }) => ID === slotID) ? undefined : sources[0]
  }
  for (const [url, slotID] of [
    [query.aufilename, item.Auid],
    [query.aufilename0, item.Auid0],
  ] as const) {
    const audio = findSource(audiosByFilename, url, slotID)
    if (audio) copyAudio(context, audio.ID, ensureVoiceVariant(context, slotID, audio.Lessonaudioid))
  }
  const picture = findSource(picturesByFilename, query.picfilename, item.Picid)
  if (picture) (Number(query.piclinkid) ? linkPicture : copyPicture)(context, picture.ID, item.Picid)
}
