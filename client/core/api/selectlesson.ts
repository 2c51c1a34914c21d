/*
 * Lists, reads and changes selected lessons, one request to the server for each call. Nothing is
 * kept here between calls, so a list fetched earlier doesn't reflect a later change.
 */
import type { Body } from '../../../records/record'
import type { Selectlesson } from '../../../records/selectlesson'
import { common } from '../common'
import { type Filter, list, read, write } from './http'

export const getSelectlessonList = (filter: Filter<'userid' | 'ltype' | 'ltitle'>, treeid: number) =>
  list<Selectlesson>('selectlesson/getselectlessons', filter, { treeid })
export const getSelectlesson = (id: number) => read<Selectlesson>('selectlesson/getselectlesson', { id })
/** `itemids0` is the list that was changed to `itemids`. */
export const updateSelectlesson = (body: Body<Selectlesson> & { itemids0: string }, id0: number) =>
  write('selectlesson/updateselectlesson', body, { id0 })
/**
 * The IDs go as a bare array, unlike the comma text in `LessonsInFolder`.
 */
export const deleteSelectlessons = (ids: number[]) => write('selectlesson/deleteselectlessons', ids)

/** Lessons as a comma list, and the user's folder that takes them. */
type LessonsInFolder = { ids: string; userid: number; treeid: number }
/**
 * `userid` in the body is the folder's user, `cid` whoever is signed in at the moment of the call.
 * The two may differ, so neither can stand in for the other.
 */
export const insertSelectlesson = (body: LessonsInFolder) =>
  write('selectlesson/insertselectlesson', body, { cid: common.userID })
export const moveSelectlesson = (body: LessonsInFolder) => write('selectlesson/moveselectlesson', body, { cid: common.userID })
