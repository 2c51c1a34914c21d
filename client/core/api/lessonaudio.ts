import type { Lessonaudio } from '../../../records/media'
import type { Body } from '../../../records/record'
import { type Background, list, write } from './http'

/** A lesson's voice versions, the default voice (`ID` 0) first. */
export const getLessonaudioList = (lessonid: number, config?: Background) =>
  list<Lessonaudio>('lessonaudio/getlessonaudios', { lessonid }, undefined, { ...config, silent: true })
export const insertLessonaudio = (body: Body<Lessonaudio>) => write('lessonaudio/insertlessonaudio', body)
export const updateLessonaudio = (body: Body<Lessonaudio>, id0: number) => write('lessonaudio/updatelessonaudio', body, { id0 })
/** Only lesson files need the lesson's ID to find the version. */
export const deleteLessonaudio = (id: number, _lessonid: number) => write('lessonaudio/deletelessonaudio', { id })
/** The version and the default voice trade their recordings. */
export const setdefaultlessonAudio = (body: { id: number; cid: number; lessonid: number }) =>
  write('lessonaudio/setdefaultlessonaudio', body)
