import { audioFolders } from '../../records/folders'
import { mediaKinds, type Audio } from '../../records/media'
import type { ServerContext } from '../db/context'
import { administrators, type Caller, type Call, done, type Endpoints, members, refuse } from '../http/endpoint'
import { idsOf } from '../http/values'
import { mediaUrl } from './slots'
import { copyAudio, fillAudio, ownerOf, setAudioFile, removeAudios, storeFiles } from './records'
import { inSlots, renumber } from './references'
import { uploadedPaths, titleOfUpload } from './uploads'
import { editsMedium, checkOwn, checkUsable, closed, recordOf } from '../access/media'

/** The record that sounds for a slot in a voice version: the slot's own in the default voice (0), else its variant. */
export function soundOf({ tables }: ServerContext, slot: number, version: unknown): number {
  const Lessonaudioid = Number(version) || 0
  if (!Lessonaudioid) return slot
  const { Tid, Cid, Title } = tables.audios.get(slot)!
  const variant = tables.audios.where({ Alterid: slot, Lessonaudioid })[0]
  return variant?.ID ?? tables.audios.insert({ Tid, Cid, Title, Lessonaudioid, Alterid: slot, Cdate: new Date().toISOString() })
}

const shown = (rows: Audio[]) => rows.map((row) => ({ ...row, Filename: mediaUrl(row.Filename) }))

/** The records of sounds: the library, people's own, and those in slots. */
export function soundEndpoints(context: ServerContext): Endpoints {
  const { store, tables } = context

  function getAudios({ user, body }: Call) {
    const sql = `SELECT * FROM audio WHERE Tid = @tid AND instr(Title, @title)
      AND (@role = 1 OR Tid NOT IN (${closed('autree')}) OR @me IN (Cid, Userid)) ORDER BY Seq, ID`
    const values = { tid: Number(body.tid) || 0, title: String(body.title ?? ''), role: user.Role, me: user.ID }
    return shown(store.db.prepare(sql).all(values) as Audio[])
  }

  /** Somebody's own music. */
  const getOwn = ({ user }: Call) => shown(tables.audios.where({ Tid: audioFolders.perautreeID, Userid: user.ID }))

  /** A new sound: administrators put it into any folder, others among their own. */
  const newRecord = (user: Caller, { tid, userid }: Record<string, unknown>, fields: Partial<Audio>) =>
    tables.audios.insert({
      ...fields,
      ...(user.Role === 1
        ? { Tid: Number(tid) || 0, Userid: Number(userid) ? user.ID : 0 }
        : { Tid: audioFolders.perautreeID, Userid: user.ID }),
      Cid: user.ID,
      Cdate: new Date().toISOString(),
    })

  function insert({ user, body }: Call) {
    const ID = Number(body.id) || 0
    if (ID && tables.audios.get(ID)) refuse('这个ID已被使用！')
    return done('', { id: newRecord(user, body, { ID, Title: body.title, Seq: body.seq }) })
  }

  /** Only administrators move a record to another folder or give it another ID. A pointer speed is kept where the sound plays. */
  const update = (id0: number, { user, body: { title, txt, seq, pointspeed, tid, id } }: Call) =>
    store.transaction(() => {
      tables.audios.update(id0, user.Role === 1 ? { title, txt, seq, tid } : { title, txt, seq })
      if (pointspeed !== undefined)
        store.db.prepare('UPDATE item SET Pointspeed = ? WHERE ? IN (Auid, Auid0)').run(Number(pointspeed) || 0, id0)
      if (user.Role === 1 && id && !renumber(context, 'audio', id0, Number(id))) refuse('这个ID已被使用！')
      return done()
    })

  const removeThese = (ids: readonly number[]) =>
    store.transaction(() => {
      const kept = inSlots(context, 'audio', ids)
      setAudioFile(context, [...kept], '')
      removeAudios(
        context,
        ids.filter((id) => !kept.has(id)),
      )
      return done()
    })

  /** In a voice version of its own a slot falls back to the default voice. */
  function remove(id: number, { query }: Call) {
    const Lessonaudioid = Number(query.lessonaudioid)
    return removeThese(Lessonaudioid ? tables.audios.ids({ Alterid: id, Lessonaudioid }) : [id])
  }

  function removeAll({ user, body }: Call) {
    const ids = idsOf(body)
    checkOwn(context, 'audio', user, ids)
    return removeThese(ids)
  }

  /** Puts a clip of the system, which is kept among the pictures, into a slot. */
  function copyClip(slot: number, { user, body, query }: Call) {
    const clip = ownerOf(context, Number(body.picid))
    if (clip?.Type !== mediaKinds.sound) return refuse('没有找到语音！')
    checkUsable(context, 'picture', user, [clip.ID])
    setAudioFile(context, [soundOf(context, slot, query.lessonaudioid)], clip.Filename)
    return done()
  }

  /** Copies sounds of the library among somebody's own. */
  function copyToFolder({ user, body, query }: Call) {
    const ids = idsOf(body)
    checkUsable(context, 'audio', user, ids)
    store.transaction(() => {
      for (const { ID, Title } of tables.audios.where({ ID: ids })) copyAudio(context, ID, newRecord(user, query, { Title }))
    })
    return done()
  }

  /** Copies what one slot plays in a voice version into another slot of that version. */
  function copyToSlot(target: number, { user, query }: Call) {
    const { ID } = recordOf(context, 'audio', query.sourceid)
    checkUsable(context, 'audio', user, [ID])
    const Lessonaudioid = Number(query.lessonaudioid)
    const variant = Lessonaudioid ? tables.audios.where({ Alterid: ID, Lessonaudioid })[0] : undefined
    store.transaction(() => copyAudio(context, variant?.ID ?? ID, soundOf(context, target, Lessonaudioid)))
    return done()
  }

  /** Every file becomes a record. */
  const uploadAll = (call: Call) =>
    storeFiles(context, uploadedPaths(call), [mediaKinds.sound], (stored) => {
      for (const [index, { Filename }] of stored.entries())
        newRecord(call.user, call.body, { Title: titleOfUpload(call.files[index]!), Filename })
      return done('', { url: mediaUrl(stored[0]!.Filename) })
    })

  const replace = editsMedium(
    context,
    'audio',
    ({ body }) => body.id,
    async (id, call) => {
      const [file] = uploadedPaths(call)
      return done('', { url: mediaUrl(await fillAudio(context, soundOf(context, id, call.body.lessonaudioid), file!)) })
    },
  )

  return {
    'au/getaudios': { roles: members, handler: getAudios },
    'pic/getaudios': { roles: members, handler: getOwn },
    'au/insertaudio': { roles: administrators, handler: insert },
    'au/updateaudio': editsMedium(context, 'audio', ({ query }) => query.id0, update),
    'au/deleteaudio': editsMedium(context, 'audio', ({ body }) => body.id, remove),
    'au/deleteaudios': { roles: members, handler: removeAll },
    'au/copyaudio': editsMedium(context, 'audio', ({ body }) => body.auid, copyClip),
    'au/copyaudio0': { roles: members, handler: copyToFolder },
    'au/copyaudio1': editsMedium(context, 'audio', ({ query }) => query.targetid, copyToSlot),
    'au/uploadaudio': { roles: members, handler: (call) => (Number(call.body.id) ? replace.handler(call) : uploadAll(call)) },
    'au/uploadaudios': { roles: members, handler: uploadAll },
  }
}
