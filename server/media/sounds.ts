import { audioFolders } from '../../records/folders'
import type { Audio } from '../../records/media'
import type { House } from '../app'
import { administrators, type Asker, type Call, done, type Endpoints, members, refused } from '../endpoint'
import { locationOf } from '../slots'
import { storeFiles } from './files'
import { kinds } from './kinds'
import { copyAudio, fillAudio, ownerOf, playFile, removeAudios } from './records'
import { isInSlot, renumber } from './references'
import { faultOf, titleOf } from './uploads'
import { changing, closed, foreign, idsOf, mayChange, mayUse } from './whose'

/** The record that sounds for a slot in a voice version: its own in the default voice (0), else its variant. */
export function soundOf({ tables }: House, slot: number, version: unknown): number {
  const Lessonaudioid = Number(version) || 0
  if (!Lessonaudioid) return slot
  const variant = tables.audios.where({ Alterid: slot, Lessonaudioid })[0]
  const { Tid, Cid, Title } = tables.audios.get(slot)!
  return variant?.ID ?? tables.audios.insert({ Tid, Cid, Title, Lessonaudioid, Alterid: slot, Cdate: new Date().toISOString() })
}

/** The records of sounds: the library, people's own, and those in slots. */
export function soundEndpoints(house: House): Endpoints {
  const { store, tables } = house

  const shown = (rows: Audio[]) => rows.map((row) => ({ ...row, Filename: locationOf(row.Filename) }))
  function getAudios({ user, body }: Call) {
    const sql = `SELECT * FROM audio WHERE Tid = @tid AND instr(Title, @title)
      AND (@role = 1 OR Tid NOT IN (${closed('autree')}) OR @me IN (Cid, Userid)) ORDER BY Seq, ID`
    const values = { tid: Number(body.tid) || 0, title: String(body.title ?? ''), role: user.Role, me: user.ID }
    return shown(store.db.prepare(sql).all(values) as Audio[])
  }

  /** Somebody's own music. */
  const getOwn = ({ user }: Call) => shown(tables.audios.where({ Tid: audioFolders.perautreeID, Userid: user.ID }))

  /** Where somebody may put new sounds: administrators anywhere, others among their own. */
  const placeOf = (user: Asker, { tid, userid }: Record<string, unknown>) =>
    user.Role === 1
      ? { Tid: Number(tid) || 0, Userid: Number(userid) ? user.ID : 0 }
      : { Tid: audioFolders.perautreeID, Userid: user.ID }
  const newRecord = (user: Asker, fields: Partial<Audio>) =>
    tables.audios.insert({ ...fields, Cid: user.ID, Cdate: new Date().toISOString() })

  function insert({ user, body }: Call) {
    const { id, tid, title, seq } = body
    if (Number(id) && tables.audios.get(Number(id))) return refused('这个ID已被使用！')
    return done('', { id: newRecord(user, { ID: Number(id) || 0, Tid: tid, Title: title, Seq: seq }) })
  }

  /** With an ID or a folder an administrator renumbers or moves; a pointer speed belongs to what the sound speaks for. */
  function update(id0: number, { user, body }: Call) {
    const { title, txt, seq, id, tid, pointspeed } = body
    const to = (user.Role === 1 && Number(id)) || id0
    if (to !== id0 && tables.audios.get(to)) return refused('这个ID已被使用！')
    store.whole(() => {
      tables.audios.update(id0, user.Role === 1 ? { id: to, tid, title, txt, seq } : { title, txt, seq })
      if (to !== id0) renumber(house, 'audio', id0, to)
      if (pointspeed !== undefined)
        store.db.prepare('UPDATE item SET Pointspeed = ? WHERE ? IN (Auid, Auid0)').run(Number(pointspeed) || 0, to)
    })
    return done()
  }

  /** A slot keeps its record; in a voice version of its own it falls back to the default voice. */
  function remove(id: number, { query }: Call) {
    const version = Number(query.lessonaudioid)
    if (version)
      removeAudios(
        house,
        tables.audios.where({ Alterid: id, Lessonaudioid: version }).map((variant) => variant.ID),
      )
    else if (isInSlot(house, 'audio', id)) playFile(house, [id], '')
    else removeAudios(house, [id])
    return done()
  }

  function removeAll({ user, body }: Call) {
    const ids = idsOf(body)
    if (!mayChange(house, 'audio', user, ids)) return refused(foreign.audio)
    store.whole(() => {
      for (const id of ids) isInSlot(house, 'audio', id) ? playFile(house, [id], '') : removeAudios(house, [id])
    })
    return done()
  }

  /** Puts a clip of the system into a slot. */
  function copyClip(slot: number, { user, body, query }: Call) {
    const clip = ownerOf(house, Number(body.picid))
    if (clip?.Type !== kinds.sound || !mayUse(house, 'picture', user, [clip.ID])) return refused('没有找到语音！')
    playFile(house, [soundOf(house, slot, query.lessonaudioid)], clip.Filename)
    return done()
  }

  /** Copies sounds of the library into somebody's own, or for administrators into any folder. */
  function copyToFolder({ user, body, query }: Call) {
    const ids = idsOf(body)
    if (!mayUse(house, 'audio', user, ids)) return refused('没有权限使用这个语音！')
    store.whole(() => {
      for (const { ID, Title } of tables.audios.where({ ID: ids }))
        copyAudio(house, ID, newRecord(user, { ...placeOf(user, query), Title }))
    })
    return done()
  }

  /** Copies what one slot plays in a voice version into another slot of that version. */
  function copyToSlot(target: number, { user, query }: Call) {
    const version = Number(query.lessonaudioid)
    const source = tables.audios.get(Number(query.sourceid))
    if (!source) return refused('没有找到语音！')
    if (!mayUse(house, 'audio', user, [source.ID])) return refused('没有权限使用这个语音！')
    const variant = version ? tables.audios.where({ Alterid: source.ID, Lessonaudioid: version })[0] : undefined
    store.whole(() => copyAudio(house, variant?.ID ?? source.ID, soundOf(house, target, version)))
    return done()
  }

  /** Every file becomes a record. */
  async function uploadAll({ user, body, files }: Call) {
    const fault = faultOf(user, files)
    if (fault) return refused(fault)
    const paths = files.map(({ path }) => path)
    const stored = await storeFiles(house, paths, [kinds.sound])
    store.whole(() => {
      for (const [index, { Filename }] of stored.entries())
        newRecord(user, { ...placeOf(user, body), Title: titleOf(files[index]!), Filename })
    })
    return done('', { url: locationOf(stored[0]!.Filename) })
  }

  async function upload(id: number, { user, body, files }: Call) {
    const fault = faultOf(user, files)
    if (fault) return refused(fault)
    const target = soundOf(house, id, body.lessonaudioid)
    return done('', { url: locationOf(await fillAudio(house, target, files[0]!.path)) })
  }

  const change = (idIn: (call: Call) => unknown, answer: Parameters<typeof changing>[3]) => ({
    roles: members,
    answer: changing(house, 'audio', idIn, answer),
  })
  const replace = change(({ body }) => body.id, upload)
  return {
    'au/getaudios': { roles: members, answer: getAudios },
    'pic/getaudios': { roles: members, answer: getOwn },
    'au/insertaudio': { roles: administrators, answer: insert },
    'au/updateaudio': change(({ query }) => query.id0, update),
    'au/deleteaudio': change(({ body }) => body.id, remove),
    'au/deleteaudios': { roles: members, answer: removeAll },
    'au/copyaudio': change(({ body }) => body.auid, copyClip),
    'au/copyaudio0': { roles: members, answer: copyToFolder },
    'au/copyaudio1': change(({ query }) => query.targetid, copyToSlot),
    'au/uploadaudio': { roles: members, answer: (call) => (Number(call.body.id) ? replace.answer(call) : uploadAll(call)) },
    'au/uploadaudios': { roles: members, answer: uploadAll },
  }
}
