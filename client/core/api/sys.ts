import type { Authorize } from '../../../records/authorize'
import type { Body } from '../../../records/record'
import { type Voice, voiceFamilies } from '../../../records/speech'
import type { Sys } from '../../../records/sys'
import { type Background, type Filter, form, list, read, write } from './http'

/**
 * The folders under `id`, 0 for all. `includeparent` 1 begins with `id` itself, `other` 1 with headings for all lessons
 * and for those in no folder.
 */
export const getSysList = (id: number, includeparent: 0 | 1 = 0, other: 0 | 1 = 0, config?: Background) =>
  list<Sys>('sys/getsyss', { id, dir: 1 }, { includeparent, other }, config)
/** Every value of a directory, for the table's editor. `seq` 1 reverses the order. */
export const getSysList1 = (id: number, seq: 0 | 1 = 0) => list<Sys>('sys/getsyss1', { id, dir: 0 }, { seq })
/** The values of directories: options and settings. Nobody waits for them, and a failure is silent, since forms work without. */
export const getValueSysList = (...ids: number[]) =>
  list<Sys>('sys/getvaluesyss', ids.length > 1 ? { ids: ids.join(), dir: 0 } : { id: ids[0], dir: 0 }, undefined, {
    silent: true,
    background: true,
  })

const { basic, styled, emotional } = voiceFamilies
/** The voices of speech services. The server's built-in voices are always included. */
export const getVoiceList = () =>
  list<Voice>('sys/getvoices', { ids: [basic, styled, emotional].join(), dir: 0 }, undefined, { silent: true })

export const insertSys = (body: Body<Sys>) => write('sys/insertsys', body)
export const updateSys = (body: Body<Sys>, id0: number) => write('sys/updatesys', body, { id0 })
/** `kidid`: the student whose folder it is, 0 none. */
export const deleteSys = (body: { id: number; kidid?: number }) => write('sys/deletesys', body)
export const deleteSyss = (ids: number[]) => write('sys/deletesyss', ids)

/** The public key that passwords are encrypted with, as PEM text. Nobody signs in without it, however bad the network was at the start. */
export const getPublickey = () => read<string>('sys/getpublickey', undefined, undefined, { isPersistent: true })

/** The credentials that a cloud service exchanges for a token at `url`. */
type Credentials = { url: string; client_id: string; client_secret: string; grant_type: string }
export const getAudiotoken = (credentials: Credentials) => read<string>('sys/getaudiotoken', form(credentials))
export const getOcrtoken = (credentials: Credentials) => read<string>('sys/getocrtoken', form(credentials))
export const getVilgtoken = (credentials: Credentials) => read<string>('sys/getvilgtoken', form(credentials))

export const getAuthorizeList = (filter: Body<Authorize> & Filter<'adatec' | 'adatef' | 'adatet'>) =>
  list<Authorize>('sys/getauthorizes', filter)
export const insertAuthorize = (body: Body<Authorize>) => write('sys/insertauthorize', body)
export const updateAuthorize = (body: Body<Authorize>, id0: number) => write('sys/updateauthorize', body, { id0 })
export const deleteAuthorize = (id: number) => write('sys/deleteauthorize', { id })
export const deleteAuthorizes = (ids: number[]) => write('sys/deleteauthorizes', ids)
