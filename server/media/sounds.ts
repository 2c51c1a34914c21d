import { audioFolders } from '../../records/folders'
import type { Audio } from '../../records/media'
import type { House } from '../house'
import { administrators, type Asker, type Call, done, type Endpoints, idsOf, members, refuse } from '../endpoint'
import { locationOf } from '../slots'
import { kinds } from './kinds'
import { copyAudio, fillAudio, ownerOf, playFile, removeAudios, takeIn } from './records'
import { inSlots, renumber } from './references'
import { pathsOf, titleOf } from './uploads'
import { changing, checkOwn, checkUsable, closed, recordOf } from './whose'

/** The record that sounds for a slot in a voice version: the slot's own in the default voice (0), else its variant. */
export function soundOf({ tables }: House, slot: number, version: unknown): number {
  const Lessonaudioid = Number(version) || 0
  if (!Lessonaudioid) return slot
  const { Tid, Cid, Title } = tables.audios.get(slot)!
  const variant = tables.audios.where({ Alterid: slot, Lessonaudioid })[0]
  return variant?.ID ?? tables.audios.insert({ Tid, Cid, Title, Lessonaudioid, Alterid: slot, Cdate: new Date().toISOString() })
}

const shown = (rows: Audio[]) => rows.map((row) => ({ ...row, Filename: locationOf(row.Filename) }))

/** The records of sounds: the library, people's own, and those in slots. */
export function soundEndpoints(house: House): Endpoints {
  const { store, tables } = house

  function getAudios({ user, body }: Call) {
    const sql = `SELECT * FROM audio WHERE Tid = @tid AND instr(Title, @title)
      AND (@role = 1 OR Tid NOT IN (${closed('autree')}) OR @me IN (Cid, Userid)) ORDER BY Seq, ID`
    const values = { tid: Number(body.tid) || 0, title: String(body.title ?? ''), role: user.Role, me: user.ID }
    return shown(store.db.prepare(sql).all(values) as Audio[])
  }

  /** Somebody's own music. */
  const getOwn = ({ user }: Call) => shown(tables.audios.where({ Tid: audioFolders.perautreeID, Userid: user.ID }))

  /** A new sound: administrators put it into any folder, others among their own. */
  const newRecord = (user: Asker, { tid, userid }: Record<string, unknown>, fields: Partial<Audio>) =>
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
    store.whole(() => {
      tables.audios.update(id0, user.Role === 1 ? { title, txt, seq, tid } : { title, txt, seq })
      if (pointspeed !== undefined)
        store.db.prepare('UPDATE item SET Pointspeed = ? WHERE ? IN (Auid, Auid0)').run(Number(pointspeed) || 0, id0)
      if (user.Role === 1 && id && !renumber(house, 'audio', id0, Number(id))) refuse('这个ID已被使用！')
      return done()
    })

  const removeThese = (ids: readonly number[]) =>
    store.whole(() => {
      const kept = inSlots(house, 'audio', ids)
      playFile(house, [...kept], '')
      removeAudios(
        house,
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
    checkOwn(house, 'audio', user, ids)
    return removeThese(ids)
  }

  /** Puts a clip of the system, which is kept among the pictures, into a slot. */
  function copyClip(slot: number, { user, body, query }: Call) {
    const clip = ownerOf(house, Number(body.picid))
    if (clip?.Type !== kinds.sound) return refuse('没有找到语音！')
    checkUsable(house, 'picture', user, [clip.ID])
    playFile(house, [soundOf(house, slot, query.lessonaudioid)], clip.Filename)
    return done()
  }

  /** Copies sounds of the library among somebody's own. */
  function copyToFolder({ user, body, query }: Call) {
    const ids = idsOf(body)
    checkUsable(house, 'audio', user, ids)
    store.whole(() => {
      for (const { ID, Title } of tables.audios.where({ ID: ids })) copyAudio(house, ID, newRecord(user, query, { Title }))
    })
    return done()
  }

  /** Copies what one slot plays in a voice version into another slot of that version. */
  function copyToSlot(target: number, { user, query }: Call) {
    const { ID } = recordOf(house, 'audio', query.sourceid)
    checkUsable(house, 'audio', user, [ID])
    const Lessonaudioid = Number(query.lessonaudioid)
    const variant = Lessonaudioid ? tables.audios.where({ Alterid: ID, Lessonaudioid })[0] : undefined
    store.whole(() => copyAudio(house, variant?.ID ?? ID, soundOf(house, target, Lessonaudioid)))
    return done()
  }

  /** Every file becomes a record. */
  const uploadAll = (call: Call) =>
    takeIn(house, pathsOf(call), [kinds.sound], (stored) => {
      for (const [index, { Filename }] of stored.entries())
        newRecord(call.user, call.body, { Title: titleOf(call.files[index]!), Filename })
      return done('', { url: locationOf(stored[0]!.Filename) })
    })

  const replace = changing(
    house,
    'audio',
    ({ body }) => body.id,
    async (id, call) => {
      const [file] = pathsOf(call)
      return done('', { url: locationOf(await fillAudio(house, soundOf(house, id, call.body.lessonaudioid), file!)) })
    },
  )

  return {
    'au/getaudios': { roles: members, answer: getAudios },
    'pic/getaudios': { roles: members, answer: getOwn },
    'au/insertaudio': { roles: administrators, answer: insert },
    'au/updateaudio': changing(house, 'audio', ({ query }) => query.id0, update),
    'au/deleteaudio': changing(house, 'audio', ({ body }) => body.id, remove),
    'au/deleteaudios': { roles: members, answer: removeAll },
    'au/copyaudio': changing(house, 'audio', ({ body }) => body.auid, copyClip),
    'au/copyaudio0': { roles: members, answer: copyToFolder },
    'au/copyaudio1': changing(house, 'audio', ({ query }) => query.targetid, copyToSlot),
    'au/uploadaudio': { roles: members, answer: (call) => (Number(call.body.id) ? replace.answer(call) : uploadAll(call)) },
    'au/uploadaudios': { roles: members, answer: uploadAll },
  }
}
