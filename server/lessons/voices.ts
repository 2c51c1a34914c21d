import type { ServerContext } from '../db/context'
import { type Call, done, type Endpoints, refuse } from '../http/endpoint'
import { removeAudios } from '../media/records'
import { editsLesson, inBody, readsLesson } from '../access/lessons'

const formOf = ({ body }: Call) => ({ Title: String(body.title ?? '').trim() || refuse('请输入声音标题！'), Seq: body.seq })

/** The voice versions of lessons. A version has sounds of its own for some slots; the others speak in the default voice. */
export function voiceEndpoints(context: ServerContext): Endpoints {
  const { lessons, lessonaudios, audios } = context.tables

  function getVoices({ body }: Call) {
    const { ID, Cid, Defaudio } = lessons.get(Number(body.lessonid)) ?? refuse('课程不存在！')
    return [{ ID: 0, Cid, Title: Defaudio || '默认声音', Seq: 0, Lessonid: ID }, ...lessonaudios.where({ Lessonid: ID })]
  }

  function insertVoice(call: Call) {
    const { ID } = lessons.get(Number(call.body.lessonid)) ?? refuse('课程不存在！')
    return done('', { id: lessonaudios.insert({ ...formOf(call), Cid: call.user.ID, Lessonid: ID }) })
  }

  function updateVoice(call: Call) {
    return lessonaudios.update(Number(call.body.id), formOf(call)) ? done() : refuse('声音不存在！')
  }

  function deleteVoice({ body }: Call) {
    const id = Number(body.id) || refuse('默认声音不能删除！')
    removeAudios(context, audios.ids({ Lessonaudioid: id }))
    lessonaudios.remove([id])
    return done()
  }

  /** Trades sounds between a version and the default voice, in every slot for which the version has one. */
  function swapWithDefault({ body }: Call) {
    for (const variant of audios.where({ Lessonaudioid: Number(body.id) || refuse('声音不存在！') })) {
      const slot = audios.get(variant.Alterid)
      if (!slot || !variant.Filename) continue
      audios.update(slot.ID, { Filename: variant.Filename, Txt: variant.Txt })
      audios.update(variant.ID, { Filename: slot.Filename, Txt: slot.Txt })
    }
    return done()
  }

  const ofVoice = ({ body }: Call) => [lessonaudios.get(Number(body.id))?.Lessonid ?? 0]
  return {
    'lessonaudio/getlessonaudios': readsLesson(context, inBody('lessonid'), getVoices),
    'lessonaudio/insertlessonaudio': editsLesson(context, inBody('lessonid'), insertVoice),
    'lessonaudio/updatelessonaudio': editsLesson(context, ofVoice, updateVoice),
    'lessonaudio/deletelessonaudio': editsLesson(context, ofVoice, deleteVoice),
    'lessonaudio/setdefaultlessonaudio': editsLesson(context, ofVoice, swapWithDefault),
  }
}
