import type { Audio, Autree } from '../../../records/media'
import type { Body } from '../../../records/record'
import type { Audioset } from '../../../records/speech'
import { common } from '../common'
import { type Background, type Fields, type Filter, form, list, read, write } from './http'

type Url = { /** URL of the sound */ url: string }

// `lessonaudioid` names a voice version of a lesson, 0 its default voice.

/** The sounds of a folder (`tid`), or the samples of a cloned voice. */
export const getAuList = (filter: Filter<'tid' | 'title' | 'timbreid'>) => list<Audio>('au/getaudios', filter)
export const insertAudio = (body: Body<Audio>) => write('au/insertaudio', body)
/** With `pointspeed` the page or element that speaks takes it over. */
export const updateAudio = (body: Body<Audio> & { pointspeed?: number }, id0: number) => write('au/updateaudio', body, { id0 })
/** `fromwhat` 0: from the library, 1: from a page or element. */
export const deleteAudio = (id: number, fromwhat?: 0 | 1, lessonaudioid?: number) =>
  write('au/deleteaudio', { id }, { fromwhat, lessonaudioid })
export const deleteAudios = (ids: number[]) => write('au/deleteaudios', ids)

/** Copies the system's clip `picid` into the sound `auid`. */
export const copyAudio = (body: { picid: number; auid: number }, lessonaudioid?: number) =>
  write('au/copyaudio', body, { lessonaudioid })
/** Copies sounds into the folder `tid`. */
export const copyAudio0 = (ids: number[], userid: number, tid: number) => write('au/copyaudio0', ids, { userid, tid })
/** Copies one sound into another. */
export const copyAudio1 = (sourceid: number, targetid: number, lessonaudioid?: number) =>
  write('au/copyaudio1', undefined, { sourceid, targetid, lessonaudioid, userid: common.userID })

/** Replaces the sound `id`, 0 makes a new one. `tid` and `timbreid` are given for a sample of a cloned voice. */
export const uploadAudio = (fields: Fields<'id'> & Partial<Fields<'lessonaudioid' | 'timbreid' | 'tid'>> & { file: File }) =>
  write<Url>('au/uploadaudio', form({ cid: common.userID, ...fields }))
/** Makes one sound for each file. */
export const uploadAudios = (fields: Fields<'tid' | 'userid'> & { file: File[] }) =>
  write('au/uploadaudios', form({ cid: common.userID, ...fields }))
/** `msg` is the text recognised in a WAV file; `devpid` is the language. */
export const uploadAudiospeak = (
  fields: Partial<Fields<'lid' | 'itemid'>> & Fields<'devpid'> & { file: File },
  config?: Background,
) => write('au/uploadaudiospeak', form({ cid: common.userID, ...fields }), undefined, config)

export const getAudioset = (userid: number, config: Background = { silent: true }) =>
  read<Audioset>('au/getaudioset', { userid }, undefined, config)
/** `voiceid` joins the voices of the lesson `lid`. */
export const updateAudioset = (body: Body<Audioset> & { lid?: number; voiceid?: number }, id0: number) =>
  write('au/updateaudioset', body, { id0 })
/**
 * Synthesises speech into the sound `id`. `title` is what is written beside the text. With `filename`, the URL of a sound, only
 * that is replaced ('' for none); otherwise any that was synthesised, but none that a person made.
 */
export const makeAudio = (
  body: Body<Audioset> & { lid: number; title: string; filename?: string },
  lessonaudioid?: number,
  config?: Background,
) => write<Url>('au/makeaudio', { cid: common.userID, ...body }, { lessonaudioid }, config)
/** Synthesises speech into a new sound in the folder `tid`. */
export const testAudio = (body: Body<Audioset> & { tid: number; title: string }, config?: Background) =>
  write<Url>('au/testaudio', { cid: common.userID, ...body }, undefined, config)

/** Sets by how many hundredths of a second the reading progress leads every sound of the lesson, or of the page. */
export const updatePspeedm = (forwhat: 'lesson' | 'item', pointspeed: number, lessonid: number, itemid: number) =>
  write('au/updatepspeedm', [], { forwhat, pointspeed, lessonid, itemid })

/** The folders under `id`, 0 for all. */
export const getAutreeList = (id: number, config?: { silent: true }) => list<Autree>('au/getautrees', { id }, undefined, config)
export const insertAutree = (body: Body<Autree>) => write('au/insertautree', body)
export const updateAutree = (body: Body<Autree>, id0: number) => write('au/updateautree', body, { id0 })
export const deleteAutree = (id: number) => write('au/deleteautree', { id })
