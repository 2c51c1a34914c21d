import type { Body } from '../../../records/record'
import type { Timbre } from '../../../records/speech'
import { type Filter, list, write } from './http'

/** `adatec` ranges over the creation, `adatep` over the end of the paid upkeep. */
type TimbreFilter = Filter<'id' | 'title' | 'cid' | 'Userid' | 'Speakerid' | 'Audioid' | 'valid' | 'status' | 'seq' | 'content'> &
  Filter<'adatec' | 'adatep'>

export const getTimbreList = (filter: TimbreFilter, seq: 0 | 1 = 0) => list<Timbre>('timbre/gettimbres', filter, { seq })
export const insertTimbre = (body: Body<Timbre>) => write('timbre/inserttimbre', body)
export const updateTimbre = (body: Body<Timbre>, id0: number) => write('timbre/updatetimbre', body, { id0 })
export const deleteTimbre = (id: number) => write('timbre/deletetimbre', { id })
export const deleteTimbres = (ids: number[]) => write('timbre/deletetimbres', ids)
/** Trains a voice on the sample `id`. */
export const trainTimbre = (id: number, timbreid: number) => write('timbre/traintimbre', { id }, { timbreid })
