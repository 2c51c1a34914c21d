import type { House } from '../house'
import { type Call, done, type Endpoints, refuse } from '../endpoint'
import { removeAudios } from '../media/records'
import { changing, inBody, playing } from './rights'

const formOf = ({ body }: Call) => ({ Title: String(body.title ?? '').trim() || refuse('请输入声音标题！'), Seq: body.seq })

/** The voice versions of lessons. A version has sounds of its own for some slots; the others speak in the default voice. */
export function voiceEndpoints(house: House): Endpoints {
  const { lessons, lessonaudios, audios } = house.tables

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
    removeAudios(house, audios.ids({ Lessonaudioid: id }))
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
    'lessonaudio/getlessonaudios': playing(house, inBody('lessonid'), getVoices),
    'lessonaudio/insertlessonaudio': changing(house, inBody('lessonid'), insertVoice),
    'lessonaudio/updatelessonaudio': changing(house, ofVoice, updateVoice),
    'lessonaudio/deletelessonaudio': changing(house, ofVoice, deleteVoice),
    'lessonaudio/setdefaultlessonaudio': changing(house, ofVoice, swapWithDefault),
  }
}
