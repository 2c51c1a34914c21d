import { audioFolders, voiceSamples } from '../../records/folders'
import { mediaKinds, type Audio } from '../../records/media'
import { roles } from '../../records/user'
import { editsMedium, checkEditsMedia, checkUsesMedia, isUsable, mediumOrRefuse } from '../access/media'
import { timbreOrRefuse } from '../access/timbres'
import type { ServerContext } from '../db/context'
import { containing } from '../db/textSearch'
import { administrators, type Caller, type Call, done, type Endpoints, members, refuse } from '../http/endpoint'
import { idsOf, type Keys, number, text } from '../http/values'
import { checkMove } from './folders'
import { copyAudio, replaceAudioFile } from './records'
import { mediaUrl } from './slots'
import { storeUploads, uploadedPaths, titleOfUpload } from './uploads'

/**
 * Returns the ID of a slot's audio record in a voice version: the slot itself for the default voice (0), otherwise its
 * variant, which is created if it is missing.
 */
export function ensureVoiceVariant({ store, tables }: ServerContext, slot: number, version: unknown): number {
  const Lessonaudioid = number(version)
  if (!Lessonaudioid) return slot
  const ofSameLesson = 'SELECT 1 FROM lessonaudio v JOIN item i ON i.Lid = v.Lessonid WHERE v.ID = ? AND ? IN (i.Auid, i.Auid0)'
  if (!store.db.prepare(ofSameLesson).get(Lessonaudioid, slot)) refuse('声音不存在！')
  const { Tid, Cid, Title } = tables.audios.get(slot)!
  const variant = tables.audios.where({ Alterid: slot, Lessonaudioid })[0]
  return variant?.ID ?? tables.audios.insert({ Tid, Cid, Title, Lessonaudioid, Alterid: slot, Cdate: new Date().toISOString() })
}

/** The keys with which a request says where new audio records go. */
type DestinationKey = 'tid' | 'userid' | 'timbreid'

const withUrls = (rows: Audio[]) => rows.map((row) => ({ ...row, Filename: mediaUrl(row.Filename) }))

/** The endpoints for audio records: the library's, a user's own, and those in slots. */
export function audioEndpoints(context: ServerContext): Endpoints {
  const { store, tables } = context

  function getAudios({ user, body }: Call<Keys<'tid' | 'title' | 'timbreid'>>) {
    if (number(body.timbreid)) return withUrls(tables.audios.where({ Timbreid: timbreOrRefuse(context, user, body.timbreid).ID }))
    const [isTitled, title] = containing('Title', '@title', text(body.title))
    const sql = `SELECT * FROM audio WHERE Tid = @tid AND ${isTitled}
      AND (@role = ${roles.administrator} OR ${isUsable('audio')}) ORDER BY Seq, ID`
    const values = { tid: number(body.tid), title, role: user.Role, me: user.ID }
    return withUrls(store.db.prepare(sql).all(values) as Audio[])
  }

  /** Returns the caller's own music. */
  const getOwn = ({ user }: Call) => withUrls(tables.audios.where({ Tid: audioFolders.perautreeID, Userid: user.ID }))

  /** Returns where a new record goes: among a cloned voice's samples, an administrator's folder, or the caller's own music. */
  function destinationOf(user: Caller, { tid, userid, timbreid }: Keys<DestinationKey>): Partial<Audio> {
    if (number(timbreid)) {
      const { ID, Userid } = timbreOrRefuse(context, user, timbreid)
      return { Tid: voiceSamples, Timbreid: ID, Userid }
    }
    return user.Role === roles.administrator
      ? { Tid: number(tid), Userid: Number(userid) ? user.ID : 0 }
      : { Tid: audioFolders.perautreeID, Userid: user.ID }
  }

  const insertAudio = (user: Caller, requested: Keys<DestinationKey>, fields: Partial<Audio>) =>
    tables.audios.insert({ ...fields, ...destinationOf(user, requested), Cid: user.ID, Cdate: new Date().toISOString() })

  function insert({ user, body }: Call<Keys<DestinationKey | 'id' | 'title' | 'seq'>>) {
    const ID = number(body.id)
    if (ID && tables.audios.isTaken(ID)) refuse('这个ID已被使用！', 'ID')
    return done('', { id: insertAudio(user, body, { ID, ...tables.audios.fields({ title: body.title, seq: body.seq }) }) })
  }

  /** Only administrators change the folder or the ID. `pointspeed` is stored in the items that play the sound. */
  const update = (id0: number, { user, body }: Call<Keys<'title' | 'txt' | 'seq' | 'pointspeed' | 'tid' | 'id'>, 'id0'>) =>
    store.transaction(() => {
      const { title, txt, seq, pointspeed, tid, id } = body
      const isAdministrator = user.Role === roles.administrator
      if (isAdministrator) checkMove(context, 'audio', id0, tid)
      tables.audios.update(id0, tables.audios.changes(isAdministrator ? { title, txt, seq, tid, id } : { title, txt, seq }))
      if (pointspeed !== undefined)
        store.db.prepare('UPDATE item SET Pointspeed = ? WHERE ? IN (Auid, Auid0)').run(number(pointspeed), id0)
      if (isAdministrator && id && !tables.audios.renumber(id0, Number(id))) refuse('这个ID已被使用！', 'ID')
      return done()
    })

  /** Deletes audio records, but only empties those that belong to slots. */
  const removeOrEmpty = (ids: readonly number[]) =>
    store.transaction(() => {
      const inSlots = store.owned('audio', ids)
      tables.audios.updateWhere({ ID: [...inSlots] }, { Filename: '' })
      tables.audios.remove(ids.filter((id) => !inSlots.has(id)))
      return done()
    })

  /** With a voice version, only that variant is deleted, and the slot falls back to the default voice. */
  function remove(id: number, { query }: Call<Keys<'id'>, 'lessonaudioid'>) {
    const Lessonaudioid = Number(query.lessonaudioid)
    return removeOrEmpty(Lessonaudioid ? tables.audios.ids({ Alterid: id, Lessonaudioid }) : [id])
  }

  function removeAll({ user, body }: Call) {
    const ids = idsOf(body)
    checkEditsMedia(context, 'audio', user, ids)
    return removeOrEmpty(ids)
  }

  /** Copies a system sound into a slot. System sounds are stored as picture records. */
  function copyClip(slot: number, { user, body, query }: Call<Keys<'auid' | 'picid'>, 'lessonaudioid'>) {
    const clip = tables.pictures.get(Number(body.picid))
    if (clip?.Type !== mediaKinds.sound) return refuse('没有找到语音！')
    checkUsesMedia(context, 'picture', user, [clip.ID])
    tables.audios.update(ensureVoiceVariant(context, slot, query.lessonaudioid), { Filename: clip.Filename, Written: '' })
    return done()
  }

  /** Copies library sounds into a folder, usually the caller's own. */
  function copyToFolder({ user, body, query }: Call<unknown, DestinationKey>) {
    const ids = idsOf(body)
    checkUsesMedia(context, 'audio', user, ids)
    store.transaction(() => {
      for (const { ID, Title } of tables.audios.where({ ID: ids })) copyAudio(context, ID, insertAudio(user, query, { Title }))
    })
    return done()
  }

  /** Copies what one slot plays in a voice version into another slot of that version. */
  function copyToSlot(target: number, { user, query }: Call<unknown, 'sourceid' | 'targetid' | 'lessonaudioid'>) {
    const source = mediumOrRefuse(context, 'audio', query.sourceid)
    checkUsesMedia(context, 'audio', user, [source.ID])
    const Lessonaudioid = Number(query.lessonaudioid)
    const variants = Lessonaudioid ? tables.audios.where({ Alterid: source.ID, Lessonaudioid }) : []
    const { ID } = [...variants, source].find(({ Filename }) => Filename) ?? refuse('找不到音频文件！')
    store.transaction(() => copyAudio(context, ID, ensureVoiceVariant(context, target, Lessonaudioid)))
    return done()
  }

  /** Creates a record for every file. */
  const uploadAll = (call: Call<Keys<DestinationKey>>) =>
    storeUploads(context, call, [mediaKinds.sound], (stored) => {
      for (const [index, { Filename }] of stored.entries())
        insertAudio(call.user, call.body, { Title: titleOfUpload(call.files[index]!), Filename })
      return done('', { url: mediaUrl(stored[0]!.Filename) })
    })

  async function replaceFile(slot: number, call: Call<Keys<'id' | 'lessonaudioid'>>) {
    const [file] = uploadedPaths(call)
    const target = ensureVoiceVariant(context, slot, call.body.lessonaudioid)
    return done('', { url: mediaUrl(await replaceAudioFile(context, target, file!)) })
  }
  const replace = editsMedium(context, 'audio', ({ body }) => body.id, replaceFile)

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
    'au/uploadaudio': {
      roles: members,
      handler: (call: Call<Keys<DestinationKey | 'id'>>) => (Number(call.body.id) ? replace.handler(call) : uploadAll(call)),
    },
    'au/uploadaudios': { roles: members, handler: uploadAll },
  }
}
