import { audioFolders } from '../../records/folders'
import type { Audioset } from '../../records/speech'
import type { House } from '../house'
import { type Asker, authors, type Call, done, type Endpoints, idsOf, members, refuse } from '../endpoint'
import { mayChange } from '../lessons/rights'
import { speak } from '../services/speech'
import { locationOf } from '../slots'
import { kinds } from './kinds'
import { fillAudio, takeIn } from './records'
import { soundOf } from './sounds'
import { changing } from './whose'

/** Characters spoken at a time; the dialogs send up to 200, titles of elements may be longer. */
const longest = 2000

/** Spoken texts, and how a user wants them spoken. */
export function speechEndpoints(house: House): Endpoints {
  const { store, tables } = house

  const settingsOf = ({ ID: Userid }: Asker): Audioset =>
    tables.audiosets.where({ Userid })[0] ?? tables.audiosets.get(tables.audiosets.insert({ Userid }))!

  /** Saves them, and notes in the lesson which voice it is spoken with. */
  function update({ user, body }: Call) {
    const { lid, voiceid } = body
    return store.whole(() => {
      tables.audiosets.update(settingsOf(user).ID, { ...tables.audiosets.fields(body), Userid: user.ID })
      const lesson = tables.lessons.get(Number(lid))
      if (lesson && Number(voiceid) && mayChange(house, user, [lesson.ID]))
        tables.lessons.update(lesson.ID, { voiceids: [...new Set([...idsOf(lesson.Voiceids), Number(voiceid)])].join() })
      return done()
    })
  }

  /** The settings were saved just before: they say how to speak, whatever the request repeats of them. */
  function spoken({ user, body }: Call) {
    const text = String(body.txt ?? '').trim()
    if (!text) refuse('请填写内容！')
    if (text.length > longest) refuse(`一次最多合成${longest}个字！`)
    return speak(house.folder, text, settingsOf(user))
  }

  async function makeAudio(slot: number, call: Call) {
    const sound = await spoken(call)
    const target = soundOf(house, slot, call.query.lessonaudioid)
    const Filename = await fillAudio(house, target, sound)
    tables.audios.update(target, { txt: call.body.txt })
    return done('', { url: locationOf(Filename) })
  }

  /** Trials, and speech for lessons that are kept in files. */
  async function testAudio(call: Call) {
    const { tid, title, txt } = call.body
    const { testautreeID, offlineautreeID } = audioFolders
    const Tid = Number(tid) === offlineautreeID ? offlineautreeID : testautreeID
    return takeIn(house, [await spoken(call)], [kinds.sound], ([sound]) => {
      tables.audios.insert({ Tid, title, txt, Filename: sound!.Filename, Cid: call.user.ID, Cdate: new Date().toISOString() })
      return done('', { url: locationOf(sound!.Filename) })
    })
  }

  /** The lead of the reading progress, for a whole lesson or for one page with its elements. */
  function updateSpeeds({ user, query }: Call) {
    const lesson = Number(query.lessonid)
    if (!mayChange(house, user, [lesson])) refuse('没有权限修改该课程！')
    const sql = `UPDATE item SET Pointspeed = @speed WHERE Lid = @lesson AND (@all OR @item IN (ID, Pid))`
    const all = Number(query.forwhat === 'lesson')
    store.db.prepare(sql).run({ speed: Number(query.pointspeed) || 0, lesson, all, item: Number(query.itemid) || -1 })
    return done()
  }

  return {
    'au/getaudioset': { roles: members, answer: ({ user }) => settingsOf(user) },
    'au/updateaudioset': { roles: members, answer: update },
    'au/makeaudio': changing(house, 'audio', ({ body }) => body.id, makeAudio, authors),
    'au/testaudio': { roles: authors, answer: testAudio },
    'au/updatepspeedm': { roles: authors, answer: updateSpeeds },
  }
}
