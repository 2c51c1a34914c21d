import type { Bbs } from '../../../records/bbs'
import type { Body } from '../../../records/record'
import { list, write } from './http'

/** With `searchChildren` the conditions apply to answers too, with `showTree` they are nested under their questions. */
export const getBbsList = (filter: Body<Bbs>, searchChildren: boolean, showTree: boolean) =>
  list<Bbs>('bbs/getbbss', filter, { searchChildren, showTree })
export const insertBbs = (body: Body<Bbs>) => write('bbs/insertbbs', body)
export const updateBbs = (body: Body<Bbs>) => write('bbs/updatebbs', body)
export const deleteBbs = (id: number) => write('bbs/deletebbs', { id })
