import type { Body } from '../../../records/record'
import type { Share, Sharenode } from '../../../records/share'
import type { Sys } from '../../../records/sys'
import { type Filter, find, list, write } from './http'

/** With `deptid` the requests to join that department. */
export const getShareList = (filter: Body<Share> & Filter<'adate'>) => list<Share>('share/getshares', filter)
export const getShare = (ID: number) => find<Share>('share/getshare', { ID })
export const insertShare = (body: Body<Share>) => write('share/insertshare', body)
export const updateShare = (body: Body<Share>, id0: number) => write('share/updateshare', body, { id0 })
export const deleteShare = (id: number) => write('share/deleteshare', { id })
export const deleteShares = (ids: number[]) => write('share/deleteshares', ids)

/** A user's requests, and the folders shared by them. Of what strangers share, only the chosen folder's tree is whole. */
export const getSharetreeList = (userid: number, treeid: number) =>
  list<Sharenode>('share/getsharetrees', undefined, { userid, treeid })
/** A user's favourites: his own folders, and those shared with him. */
export const getSharetrees = (userid: number) => list<Sys>('share/getsharetrees1', undefined, { userid })
