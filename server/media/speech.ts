import { audioFolders } from '../../records/folders'
import { audioset, type Audioset, type Voice, voiceFamilies } from '../../records/speech'
import type { House } from '../app'
import { type Asker, authors, type Call, done, type Endpoints, members, refused } from '../endpoint'
import { speak } from '../services/speech'
import { locationOf } from '../slots'
import { storeFile } from './files'
import { kinds } from './kinds'
import { fillAudio } from './records'
import { soundOf } from './sounds'
import { changing, idsOf } from './whose'

/** Characters spoken at a time; longer texts are split over elements. */
const longest = 2000

/** Spoken texts, and how a user wants them spoken. */
export function speechEndpoints(house: House): Endpoints {
  const { store, tables } = house

  /** The voices of the families asked for; those of this machine always come along. */
  const getVoices = ({ body }: Call): Voice[] =>
    tables.syss
      .where({ Pid: [...idsOf(body.ids), voiceFamilies.local], Dir: 0, Valid: 1 })
      .map(({ ID, Pid, Title, Vstring, Content }) => ({ ID, Pid, Title, Vstring, Content }))

  /** A user's settings. They begin with the first voice of this machine. */
  function settingsOf({ ID: Userid }: Asker): Audioset {
    const kept = tables.audiosets.where({ Userid })[0]
    if (kept) return kept
    const voice = tables.syss.where({ Pid: voiceFamilies.local, Dir: 0, Valid: 1 })[0]?.Vstring ?? ''
    return tables.audiosets.get(tables.audiosets.insert({ ...audioset, Userid, voice, voicetype: voice }))!
  }

  /** Saves them, and notes in the lesson which voice it is spoken with. */
  function update({ user, body }: Call) {
    const { lid, voiceid, id: _, ...settings } = body
    return store.whole(() => {
      tables.audiosets.update(settingsOf(user).ID, { ...settings, userid: user.ID })
      const lesson = tables.lessons.get(Number(lid))
      if (!lesson || !Number(voiceid) || !isAuthor(user, lesson)) return done()
      const voices = new Set([...idsOf(lesson.Voiceids), Number(voiceid)])
      tables.lessons.update(lesson.ID, { voiceids: [...voices].join() })
      return done()
    })
  }
  const isAuthor = (user: Asker, lesson: { Cid: number }) => user.Role === 1 || lesson.Cid === user.ID

  /** The settings were saved just before: they say how to speak, whatever the request repeats of them. */
  function spoken(user: Asker, text: unknown) {
    const words = String(text ?? '').trim()
    if (!words) return '请填写内容！'
    return words.length > longest ? `一次最多合成${longest}个字！` : speak(house.folder, words, settingsOf(user))
  }

  async function makeAudio(slot: number, { user, body, query }: Call) {
    const sound = await spoken(user, body.txt)
    if (typeof sound === 'string') return refused(sound)
    const target = soundOf(house, slot, query.lessonaudioid)
    const url = locationOf(await fillAudio(house, target, sound))
    tables.audios.update(target, { txt: body.txt })
    return done('', { url })
  }

  /** Trials, and speech for lessons that are kept in files. */
  async function testAudio({ user, body }: Call) {
    const sound = await spoken(user, body.txt)
    if (typeof sound === 'string') return refused(sound)
    const { Filename } = await storeFile(house, sound, [kinds.sound])
    const { testautreeID, offlineautreeID } = audioFolders
    const tid = Number(body.tid) === offlineautreeID ? offlineautreeID : testautreeID
    tables.audios.insert({ tid, title: body.title, txt: body.txt, Filename, Cid: user.ID, Cdate: new Date().toISOString() })
    return done('', { url: locationOf(Filename) })
  }

  /** The lead of the reading progress, for a whole lesson or for one page with its elements. */
  function updateSpeeds({ user, query }: Call) {
    const [lesson, item] = [tables.lessons.get(Number(query.lessonid)), Number(query.itemid)]
    if (!lesson || !isAuthor(user, lesson)) return refused('没有权限修改这个课程！')
    const ofPage = query.forwhat === 'lesson' ? '' : 'AND @item IN (ID, Pid)'
    const sql = `UPDATE item SET Pointspeed = @speed WHERE Lid = @lesson ${ofPage}`
    store.db.prepare(sql).run({ speed: Number(query.pointspeed) || 0, lesson: lesson.ID, item })
    return done()
  }

  return {
    'sys/getvoices': { roles: members, answer: getVoices },
    'au/getaudioset': { roles: members, answer: ({ user }) => settingsOf(user) },
    'au/updateaudioset': { roles: members, answer: update },
    'au/makeaudio': { roles: authors, answer: changing(house, 'audio', ({ body }) => body.id, makeAudio) },
    'au/testaudio': { roles: authors, answer: testAudio },
    'au/updatepspeedm': { roles: authors, answer: updateSpeeds },
  }
}
