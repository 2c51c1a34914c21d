import type { Cartoon, Selectcartoon } from '../../../records/cartoon'
import { common } from '../common'
import { list, optionalList, write } from './http'

/** A user, 0 for everybody, and a lesson, 0 for every one. */
export type Pair = { userid: number; lessonid: number }

export const getSelectcartoonList = (body: Pair & { ctitle: string }) =>
  list<Selectcartoon>('selectcartoon/getselectcartoons', body)
/** The scenes to play behind a lesson. */
export const getRunselectcartoonList = (body: Pair) => optionalList<Cartoon>('selectcartoon/getrunselectcartoons', body)
/** `ids`: comma list of scenes. */
export const insertSelectcartoon = (body: Pair & { ids: string }) =>
  write('selectcartoon/insertselectcartoon', body, { cid: common.userID })
export const deleteSelectcartoon = (body: Pair & { cartoonid: number }) => write('selectcartoon/deleteselectcartoon', body)
export const deleteSelectcartoons = (ids: number[]) => write('selectcartoon/deleteselectcartoons', ids)
