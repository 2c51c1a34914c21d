/*
 * Reads and records visits and played lessons through the shared request helpers: a refused read
 * is shown and thrown by `list`, whereas a refused write comes back as a reply, so its caller must
 * look at `code`.
 */
import type { Log } from '../../../records/log'
import type { Body } from '../../../records/record'
import { type Filter, list, write } from './http'

type LogFilter = Body<Log> & Filter<'adate'>

/** Visits. */
export const getLogList = (filter: LogFilter) => list<Log>('log/getlogs', filter)
/** Lessons played. */
export const getLogvList = (filter: LogFilter) => list<Log>('log/getlogvs', filter)
export const insertLog = (body: Body<Log>) => write('log/insertlog', body)
/**
 * `id0` goes into the query, apart from any ID that the body holds.
 */
export const updateLog = (body: Body<Log>, id0: number) => write('log/updatelog', body, { id0 })
export const deleteLog = (id: number) => write('log/deletelog', { id })
export const deleteLogs = (ids: number[]) => write('log/deletelogs', ids)
/** Notes that a player opened a lesson. `offline` 1: from a lesson file. */
export const insertLessonlog = (lid: number, offline: 0 | 1) =>
  write('log/insertlessonlog', undefined, { lid, offline }, { silent: true, background: true })
