import { withChildren } from '../../records/copies'
import { type Lessonaudio, lessonaudio } from '../../records/media'
import { bySeq, seqStep } from '../../records/order'
import type { Body } from '../../records/record'
import { common } from '../core/common'
import type { FileLesson } from '../../records/lessonFile'
import { assignFields, lessonOf, newID, refuse, withReply } from './store'

/** Returns a voice version with its lesson. A file that is open twice has the same voice IDs twice, so the lesson decides. */
function voiceOf(id: unknown, lessonid: unknown) {
  const lesson = lessonOf(lessonid)
  return { lesson, voice: lesson.lessonaudios.find(({ ID }) => ID === Number(id)) ?? refuse('声音不存在！') }
}

/** Numbers the voice versions 20, 30, 40 in their order, after the default voice. */
function normalizeAudioSequence(lesson: FileLesson) {
  lesson.lessonaudios = lesson.lessonaudios.toSorted(bySeq).map((voice, i) => ({ ...voice, Seq: (i + 2) * seqStep }))
  return lesson.lessonaudios
}

/** The calls of `LessonSource` for the voice versions of a lesson in an open file. */
export const voiceCalls = {
  async getLessonaudioList(lessonid: number): Promise<Lessonaudio[]> {
    const lesson = lessonOf(lessonid)
    const defaultVoice = { ID: 0, Cid: common.userID, Title: lesson.Defaudio || '默认声音', Seq: seqStep, Lessonid: lesson.ID }
    return [defaultVoice, ...normalizeAudioSequence(lesson)]
  },
  insertLessonaudio: withReply((body: Body<Lessonaudio>) => {
    const lesson = lessonOf(body.lessonid)
    const voice = { ...lessonaudio, ID: newID() }
    assignFields(voice, body, lessonaudio)
    lesson.lessonaudios.push(voice)
    normalizeAudioSequence(lesson)
    return { id: voice.ID }
  }),
  updateLessonaudio: withReply((body: Body<Lessonaudio>, id: number) => {
    const { lesson, voice } = voiceOf(id, body.lessonid)
    assignFields(voice, body, lessonaudio)
    normalizeAudioSequence(lesson)
  }),
  deleteLessonaudio: withReply((id: number, lessonid: number) => {
    const { lesson, voice } = voiceOf(id, lessonid)
    for (const item of withChildren(lesson.itemvs)) item.audios = item.audios.filter(({ Lessonaudioid }) => Lessonaudioid !== id)
    lesson.lessonaudios = lesson.lessonaudios.filter((other) => other !== voice)
    normalizeAudioSequence(lesson)
  }),
  /** Swaps the sounds of a version with those of the default voice, in every slot for which the version has one. */
  setdefaultlessonAudio: withReply(({ id, lessonid }: { id: number; lessonid: number }) => {
    for (const item of withChildren(voiceOf(id, lessonid).lesson.itemvs))
      for (const slot of ['', '0'] as const) {
        const variant = item.audios.find(({ Alterid, Lessonaudioid }) => Alterid === item[`Auid${slot}`] && Lessonaudioid === id)
        if (!variant?.Aufilecontent) continue
        const own = {
          Txt: item[`Autxt${slot}`],
          Filename: item[`Aufilename${slot}`],
          Aufilecontent: item[`Aufilecontent${slot}`],
          Written: item[`Auwritten${slot}`],
        }
        item[`Autxt${slot}`] = variant.Txt
        item[`Aufilename${slot}`] = variant.Filename
        item[`Aufilecontent${slot}`] = variant.Aufilecontent
        item[`Auwritten${slot}`] = variant.Written
        Object.assign(variant, own)
      }
  }),
}
