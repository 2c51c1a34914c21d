import { audioFolders } from '../../records/folders'
import { mediaKinds } from '../../records/media'
import type { Body } from '../../records/record'
import { type Audioset, soundKept, spokenSettings } from '../../records/speech'
import { mayChangeLessons } from '../access/lessons'
import { editsMedium } from '../access/media'
import type { ServerContext } from '../db/context'
import { type Caller, authors, type Call, done, type Endpoints, members, refuse } from '../http/endpoint'
import { idsOf, type Keys, number, text } from '../http/values'
import { speak } from '../services/speech'
import { ensureVoiceVariant } from './audios'
import { storeFiles } from './records'
import { mediaUrl } from './slots'

/** The dialogs send up to 200 characters, but titles of elements may be longer. */
const maxSpeechCharacters = 2000

const dayMs = 24 * 3600_000

/** The endpoints for speech synthesis and for a user's speech settings. */
export function speechEndpoints(context: ServerContext): Endpoints {
  const { store, tables } = context

  const settingsOf = ({ ID: Userid }: Caller): Audioset =>
    tables.audiosets.where({ Userid })[0] ?? tables.audiosets.get(tables.audiosets.insert({ Userid }))!

  /** Saves the settings, and adds the voice to the list of those that the lesson uses. */
  function updateSettings({ user, body }: Call<Body<Audioset> & Keys<'lid' | 'voiceid'>>) {
    const { lid, voiceid } = body
    return store.transaction(() => {
      tables.audiosets.update(settingsOf(user).ID, { ...tables.audiosets.fields(body), Userid: user.ID })
      const lesson = tables.lessons.get(Number(lid))
      if (lesson && Number(voiceid) && mayChangeLessons(context, user, [lesson.ID]))
        tables.lessons.update(lesson.ID, { Voiceids: [...new Set([...idsOf(lesson.Voiceids), Number(voiceid)])].join() })
      return done()
    })
  }

  const titlesOf = store.db
    .prepare(`SELECT group_concat(Title, ' ') FROM (SELECT Title FROM item WHERE Lid = ? LIMIT 200)`)
    .pluck()

  /** Speaks the request's text with its settings. Those that it lacks are the user's. */
  function synthesize<T>({ user, body }: Call<Keys<'txt' | 'lid'>>, storeSound: (sound: Buffer) => Promise<T>) {
    const script = text(body.txt).trim()
    if (!script) refuse('请填写内容！', 'text')
    if (script.length > maxSpeechCharacters) refuse(`一次最多合成${maxSpeechCharacters}个字！`, 'text')
    const lid = Number(body.lid) || 0
    // A single letter is read as its lesson reads letters.
    const needsLesson = lid && script.length < 4 && mayChangeLessons(context, user, [lid])
    const lesson = needsLesson ? String(titlesOf.get(lid) ?? '') : ''
    const settings = { ...settingsOf(user), ...tables.audiosets.fields(body, spokenSettings) }
    return speak(context, script, settings, storeSound, lesson)
  }

  /**
   * Speaks into a slot, unless that gets another sound meanwhile. `filename` is the URL of the one sound that may be replaced;
   * without it any may that was synthesised. `title` is what is written beside the text.
   */
  function makeAudio(slot: number, call: Call<Keys<'id' | 'lid' | 'txt' | 'title' | 'filename'>, 'lessonaudioid'>) {
    const { txt, title, filename } = call.body
    const target = ensureVoiceVariant(context, slot, call.query.lessonaudioid)
    const { Filename, Written } = tables.audios.get(target)!
    const mayReplace = filename === undefined ? Written : text(filename).endsWith(Filename)
    if (Filename && !mayReplace) refuse(soundKept)
    return synthesize(call, (content) =>
      storeFiles(context, [content], [mediaKinds.sound], ([sound]) => {
        const spoken = { ...tables.audios.fields({ txt, written: title || txt }), Filename: sound!.Filename }
        if (!tables.audios.updateWhere({ ID: target, Filename }, spoken)) refuse(soundKept)
        return done('', { url: mediaUrl(sound!.Filename) })
      }),
    )
  }

  /** Deletes the sounds that were only tried. Whoever wants to keep one has copied it by then. */
  const clearTrials = () =>
    store.db
      .prepare('DELETE FROM audio WHERE Tid IN (?, ?) AND Cdate < ?')
      .run(audioFolders.testautreeID, audioFolders.offlineautreeID, new Date(Date.now() - dayMs).toISOString())

  /** Synthesizes a sound that belongs to no slot: to try a voice, or for a lesson file. */
  async function testAudio(call: Call<Keys<'tid' | 'lid' | 'title' | 'txt'>>) {
    const { tid, title, txt } = call.body
    const { testautreeID, offlineautreeID } = audioFolders
    const Tid = Number(tid) === offlineautreeID ? offlineautreeID : testautreeID
    return synthesize(call, (content) =>
      storeFiles(context, [content], [mediaKinds.sound], ([sound]) => {
        clearTrials()
        tables.audios.insert({
          ...tables.audios.fields({ title, txt }),
          Tid,
          Filename: sound!.Filename,
          Cid: call.user.ID,
          Cdate: new Date().toISOString(),
        })
        return done('', { url: mediaUrl(sound!.Filename) })
      }),
    )
  }

  /** Sets how far the reading highlight runs ahead of the sound, for a whole lesson or for one page and its elements. */
  function updatePointSpeeds({ user, query }: Call<unknown, 'lessonid' | 'forwhat' | 'pointspeed' | 'itemid'>) {
    const lesson = Number(query.lessonid)
    if (!mayChangeLessons(context, user, [lesson])) refuse('没有权限修改该课程！')
    const sql = `UPDATE item SET Pointspeed = @speed WHERE Lid = @lesson AND (@all OR @item IN (ID, Pid))`
    const all = Number(query.forwhat === 'lesson')
    store.db.prepare(sql).run({ speed: number(query.pointspeed), lesson, all, item: Number(query.itemid) || -1 })
    return done()
  }

  return {
    'au/getaudioset': { roles: members, handler: ({ user }) => settingsOf(user) },
    'au/updateaudioset': { roles: members, handler: updateSettings },
    'au/makeaudio': editsMedium(context, 'audio', ({ body }) => body.id, makeAudio, authors),
    'au/testaudio': { roles: authors, handler: testAudio },
    'au/updatepspeedm': { roles: authors, handler: updatePointSpeeds },
  }
}
