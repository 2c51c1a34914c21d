import type { Lessonaudio } from '../../records/media'
import { type Body, pick } from '../../records/record'
import type { ServerContext } from '../db/context'
import { type Call, done, type Endpoints, refuse } from '../http/endpoint'
import { int, number, text } from '../http/values'
import { editsLesson, readsLesson } from '../access/lessons'
import { inBody } from '../http/idReaders'

type VoiceCall = Call<Body<Lessonaudio>>

/** Returns the title and, if the request has one, the `Seq` of a voice version. */
const voiceFields = ({ body }: VoiceCall) => ({
  Title: text(body.title).trim() || refuse('请输入声音标题！', 'title'),
  Seq: body.seq === undefined ? undefined : number(body.seq),
})

/** The voice versions of lessons. A version has sounds of its own for some slots; the others speak in the default voice. */
export function voiceEndpoints(context: ServerContext): Endpoints {
  const { lessons, lessonaudios, audios } = context.tables

  function getVoices({ body }: VoiceCall) {
    const { ID, Cid, Defaudio } = lessons.get(int(body.lessonid)) ?? refuse('课程不存在！')
    return [{ ID: 0, Cid, Title: Defaudio || '默认声音', Seq: 0, Lessonid: ID }, ...lessonaudios.where({ Lessonid: ID })]
  }

  function insertVoice(call: VoiceCall) {
    const { ID } = lessons.get(Number(call.body.lessonid)) ?? refuse('课程不存在！')
    return done('', { id: lessonaudios.insert({ ...voiceFields(call), Cid: call.user.ID, Lessonid: ID }) })
  }

  function updateVoice(call: VoiceCall) {
    const { ID, Title: title } = lessonaudios.get(int(call.body.id)) ?? refuse('声音不存在！')
    lessonaudios.update(ID, voiceFields({ ...call, body: { title, ...call.body } }))
    return done()
  }

  function deleteVoice({ body }: VoiceCall) {
    const id = int(body.id) || refuse('默认声音不能删除！')
    lessonaudios.remove([id])
    return done()
  }

  /** Swaps the sounds of a version with those of the default voice, in every slot for which the version has one. */
  function swapWithDefault({ body }: VoiceCall) {
    const { ID } = lessonaudios.get(int(body.id)) ?? refuse('声音不存在！')
    for (const variant of audios.where({ Lessonaudioid: ID })) {
      const slot = audios.get(variant.Alterid)
      if (!slot || !variant.Filename) continue
      audios.update(slot.ID, pick(variant, ['Filename', 'Txt', 'Written']))
      audios.update(variant.ID, pick(slot, ['Filename', 'Txt', 'Written']))
    }
    return done()
  }

  const lessonOfVoice = ({ body }: VoiceCall) => [lessonaudios.get(int(body.id))?.Lessonid ?? 0]
  return {
    'lessonaudio/getlessonaudios': readsLesson(context, inBody('lessonid'), getVoices),
    'lessonaudio/insertlessonaudio': editsLesson(context, inBody('lessonid'), insertVoice),
    'lessonaudio/updatelessonaudio': editsLesson(context, lessonOfVoice, updateVoice),
    'lessonaudio/deletelessonaudio': editsLesson(context, lessonOfVoice, deleteVoice),
    'lessonaudio/setdefaultlessonaudio': editsLesson(context, lessonOfVoice, swapWithDefault),
  }
}
