import { audioFolders } from '../../records/folders'
import { mediaKinds } from '../../records/media'
import type { Audioset } from '../../records/speech'
import type { ServerContext } from '../db/context'
import { type Caller, authors, type Call, done, type Endpoints, members, refuse } from '../http/endpoint'
import { idsOf } from '../http/values'
import { mayChange } from '../access/lessons'
import { speak } from '../services/speech'
import { mediaUrl } from './slots'
import { fillAudio, storeFiles } from './records'
import { soundOf } from './sounds'
import { editsMedium } from '../access/media'

/** Characters spoken at a time; the dialogs send up to 200, titles of elements may be longer. */
const longest = 2000

/** Spoken texts, and how a user wants them spoken. */
export function speechEndpoints(context: ServerContext): Endpoints {
  const { store, tables } = context

  const settingsOf = ({ ID: Userid }: Caller): Audioset =>
    tables.audiosets.where({ Userid })[0] ?? tables.audiosets.get(tables.audiosets.insert({ Userid }))!

  /** Saves them, and notes in the lesson which voice it is spoken with. */
  function update({ user, body }: Call) {
    const { lid, voiceid } = body
    return store.transaction(() => {
      tables.audiosets.update(settingsOf(user).ID, { ...tables.audiosets.fields(body), Userid: user.ID })
      const lesson = tables.lessons.get(Number(lid))
      if (lesson && Number(voiceid) && mayChange(context, user, [lesson.ID]))
        tables.lessons.update(lesson.ID, { voiceids: [...new Set([...idsOf(lesson.Voiceids), Number(voiceid)])].join() })
      return done()
    })
  }

  /** The settings were saved just before: they say how to speak, whatever the request repeats of them. */
  function spoken({ user, body }: Call) {
    const text = String(body.txt ?? '').trim()
    if (!text) refuse('请填写内容！')
    if (text.length > longest) refuse(`一次最多合成${longest}个字！`)
    return speak(context.folder, text, settingsOf(user))
  }

  async function makeAudio(slot: number, call: Call) {
    const sound = await spoken(call)
    const target = soundOf(context, slot, call.query.lessonaudioid)
    const Filename = await fillAudio(context, target, sound)
    tables.audios.update(target, { txt: call.body.txt })
    return done('', { url: mediaUrl(Filename) })
  }

  /** Trials, and speech for lessons that are kept in files. */
  async function testAudio(call: Call) {
    const { tid, title, txt } = call.body
    const { testautreeID, offlineautreeID } = audioFolders
    const Tid = Number(tid) === offlineautreeID ? offlineautreeID : testautreeID
    return storeFiles(context, [await spoken(call)], [mediaKinds.sound], ([sound]) => {
      tables.audios.insert({ Tid, title, txt, Filename: sound!.Filename, Cid: call.user.ID, Cdate: new Date().toISOString() })
      return done('', { url: mediaUrl(sound!.Filename) })
    })
  }

  /** The lead of the reading progress, for a whole lesson or for one page with its elements. */
  function updateSpeeds({ user, query }: Call) {
    const lesson = Number(query.lessonid)
    if (!mayChange(context, user, [lesson])) refuse('没有权限修改该课程！')
    const sql = `UPDATE item SET Pointspeed = @speed WHERE Lid = @lesson AND (@all OR @item IN (ID, Pid))`
    const all = Number(query.forwhat === 'lesson')
    store.db.prepare(sql).run({ speed: Number(query.pointspeed) || 0, lesson, all, item: Number(query.itemid) || -1 })
    return done()
  }

  return {
    'au/getaudioset': { roles: members, handler: ({ user }) => settingsOf(user) },
    'au/updateaudioset': { roles: members, handler: update },
    'au/makeaudio': editsMedium(context, 'audio', ({ body }) => body.id, makeAudio, authors),
    'au/testaudio': { roles: authors, handler: testAudio },
    'au/updatepspeedm': { roles: authors, handler: updateSpeeds },
  }
}
