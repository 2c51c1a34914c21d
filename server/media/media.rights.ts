/*
 * Tabulates, for each media endpoint named here, what a guest, a student, an author and an
 * administrator may reach: nothing, their own records or all. Most rows also carry a function that
 * first inserts the records a request needs, under the fixture's owner, and then returns the
 * query, body or form that points at them. The small helpers above the table do the inserting and
 * hand back the new ID, so a row can put the call straight into its request. Role checks in the
 * endpoints and the verdicts here have to change together.
 */
import { audioFolders, pictureFolders } from '../../records/folders'
import { lessonTypes } from '../../records/lesson'
import { mediaKinds } from '../../records/media'
import type { Rights, Fixture } from '../testing/rights'

/**
 * The picture helper files its records here and pic/getpictures asks for the same folder, so the
 * listing has a record to find.
 */
const { perlspictreeID } = pictureFolders
const { perlsautreeID, perautreeID, selectautreeID } = audioFolders

/** These records belong to the owner and to no slot. */
const picture = ({ context, owner }: Fixture, fields = {}) =>
  context.tables.pictures.insert({ Tid: perlspictreeID, Cid: owner.ID, ...fields })
/**
 * Sets only a folder and an owner, no audio file. Each call inserts another record, so
 * au/copyaudio1 gets two different IDs for its source and target.
 */
const sound = ({ context, owner }: Fixture) => context.tables.audios.insert({ Tid: perlsautreeID, Cid: owner.ID })
/**
 * The item in the item/uploadvtfile row names no owner itself, only this lesson through Lid, so
 * the lesson's Cid is what ties it to the owner.
 */
const lesson = ({ context, owner }: Fixture) => context.tables.lessons.insert({ Cid: owner.ID, Type: lessonTypes.pages })
/**
 * ID 100 has to stay outside the system folders, and the folder empty, because the delete endpoint
 * refuses both cases. The update row sends no id, so the folder keeps 100, and its pid of 0 ends
 * the parent check at once.
 */
const folder = ({ context }: Fixture) => context.tables.pictrees.insert({ ID: 100, Title: '动物' })
/**
 * Can share ID 100 with the picture folder because the two trees are separate tables.
 */
const soundFolder = ({ context }: Fixture) => context.tables.autrees.insert({ ID: 100, Title: '儿歌' })

/**
 * Uploads are judged by their content, so this has to be a real picture; a Blob of arbitrary text
 * would not do.
 */
const png = new Blob([Buffer.from('iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==', 'base64')])
const wav = new Blob([Buffer.from('UklGRiYAAABXQVZFZm10IBAAAAABAAEAQB8AAIA+AAACABAAZGF0YQIAAAAAAA==', 'base64')])
/**
 * A Blob encodes its strings as UTF-8, so the Chinese cue also covers text beyond ASCII.
 */
const vtt = new Blob(['WEBVTT\n\n00:00.000 --> 00:01.000\n你好\n'])

/**
 * A row with a comma expression inserts a record and drops its ID, since the request lists a
 * folder instead of naming the record. Where expectedRefusal is given, that message is the outcome
 * to expect from a permitted call, as when au/testaudio is sent no text. In pic/getaudios the
 * administrator too gets only their own sounds, and the owner is set through Userid, not Cid.
 */
export default {
  //                        guest  student author  administrator
  'pic/getpictures':       ['no',  'own',  'own',  'all', (fixture) => (picture(fixture), { form: { tid: perlspictreeID } })],
  'pic/getpicinfo':        ['no',  'all',  'all',  'all'],
  'pic/getbishun':         ['all', 'all',  'all',  'all'],
  'pic/getlinks':          ['no',  'all',  'all',  'all'],
  'pic/updatepicture':     ['no',  'own',  'own',  'all', (fixture) => ({ query: { id0: picture(fixture) }, body: { title: '春' } })],
  'pic/deletepicture':     ['no',  'own',  'own',  'all', (fixture) => ({ body: { id: picture(fixture) } })],
  'pic/copypicture':       ['no',  'own',  'own',  'all', (fixture) => ({ query: { sourceid: picture(fixture) }, body: [picture(fixture)] })],
  'pic/linkpicture':       ['no',  'own',  'own',  'all', (fixture) => ({ query: { sourceid: picture(fixture) }, body: [picture(fixture)] })],
  'pic/uploadpicture':     ['no',  'own',  'own',  'all', (fixture) => ({ form: { ids: picture(fixture), file: png } })],
  'pic/uploadpictures':    ['no',  'own',  'own',  'all', ({ context, owner }) => ({ form: { bbsid: context.tables.bbss.insert({ Cid: owner.ID }), file: png } })],
  'pic/updatepic':         ['no',  'own',  'own',  'all', (fixture) => ({ form: { id: picture(fixture), file: png } })],
  'pic/getpictrees':       ['all', 'all',  'all',  'all', (fixture) => (folder(fixture), { body: { id: 0 } })],
  'pic/insertpictree':     ['no',  'no',   'no',   'all', () => ({ body: { pid: 0, title: '动物' } })],
  'pic/updatepictree':     ['no',  'no',   'no',   'all', (fixture) => ({ query: { id0: folder(fixture) }, body: { pid: 0, title: '植物' } })],
  'pic/deletepictree':     ['no',  'no',   'no',   'all', (fixture) => ({ body: { id: folder(fixture) } })],

  'au/getaudios':          ['no',  'own',  'own',  'all', (fixture) => (sound(fixture), { body: { tid: perlsautreeID } })],
  'pic/getaudios':         ['no',  'own',  'own',  'own', ({ context, owner }) => (context.tables.audios.insert({ Tid: perautreeID, Userid: owner.ID }), {})],
  'au/insertaudio':        ['no',  'no',   'no',   'all', () => ({ body: { tid: selectautreeID, title: '儿歌' } })],
  'au/updateaudio':        ['no',  'own',  'own',  'all', (fixture) => ({ query: { id0: sound(fixture) }, body: { title: '春' } })],
  'au/deleteaudio':        ['no',  'own',  'own',  'all', (fixture) => ({ body: { id: sound(fixture) } })],
  'au/deleteaudios':       ['no',  'own',  'own',  'all', (fixture) => ({ body: [sound(fixture)] })],
  'au/copyaudio':          ['no',  'own',  'own',  'all', (fixture) => ({ body: { picid: picture(fixture, { Type: mediaKinds.sound }), auid: sound(fixture) } })],
  'au/copyaudio0':         ['no',  'own',  'own',  'all', (fixture) => ({ query: { tid: perautreeID }, body: [sound(fixture)] })],
  'au/copyaudio1':         ['no',  'own',  'own',  'all', (fixture) => ({ query: { sourceid: sound(fixture), targetid: sound(fixture) }, expectedRefusal: '找不到音频文件！' })],
  'au/uploadaudio':        ['no',  'own',  'own',  'all', (fixture) => ({ form: { id: sound(fixture), file: wav } })],
  'au/uploadaudios':       ['no',  'all',  'all',  'all', () => ({ form: { tid: perautreeID, file: wav } })],
  'au/getautrees':         ['no',  'all',  'all',  'all', (fixture) => (soundFolder(fixture), { body: { id: 0 } })],
  'au/insertautree':       ['no',  'no',   'no',   'all', () => ({ body: { pid: 0, title: '儿歌' } })],
  'au/updateautree':       ['no',  'no',   'no',   'all', (fixture) => ({ query: { id0: soundFolder(fixture) }, body: { pid: 0, title: '童谣' } })],
  'au/deleteautree':       ['no',  'no',   'no',   'all', (fixture) => ({ body: { id: soundFolder(fixture) } })],

  'au/getaudioset':        ['no',  'all',  'all',  'all'],
  'au/updateaudioset':     ['no',  'all',  'all',  'all', () => ({ body: { speed: 6 } })],
  'au/makeaudio':          ['no',  'no',   'own',  'all', (fixture) => ({ body: { id: sound(fixture) }, expectedRefusal: '请填写内容！' })],
  'au/testaudio':          ['no',  'no',   'all',  'all', () => ({ expectedRefusal: '请填写内容！' })],
  'au/updatepspeedm':      ['no',  'no',   'own',  'all', (fixture) => ({ query: { forwhat: 'lesson', lessonid: lesson(fixture), pointspeed: 20 } })],

  'au/uploadaudiospeak':   ['no',  'all',  'all',  'all', () => ({ form: { file: wav }, expectedRefusal: '没有设置语音识别服务，请联系管理员！' })],
  'ocr/gettxt':            ['no',  'all',  'all',  'all', () => ({ expectedRefusal: '图片无法读取！' })],

  'item/uploadvtfile':     ['no',  'no',   'own',  'all', (fixture) => ({ form: { itid: fixture.context.tables.items.insert({ Lid: lesson(fixture) }), file: vtt } })],
} satisfies Rights
