import type { Cartoon, cartoon } from '../../../records/cartoon'
import type { Body, ListPage, PageQuery } from '../../../records/record'
import { common, isAdministrator } from '../common'
import { download, type Filter, form, list, optionalList, read, write } from './http'

type CartoonFilter = Body<typeof cartoon> & Filter<'adate'>

/** `seq` 1 reverses the order. */
export const getCartoonList = (filter: CartoonFilter, seq?: 0 | 1) =>
  list<Cartoon>('cartoon/getcartoons', filter, { uid: common.userID, seq })
/** Only a page of the scenes, and their number. */
export const getCartoonPage = (filter: CartoonFilter, seq: 0 | 1, page: PageQuery) =>
  read<ListPage<Cartoon>>('cartoon/getcartoons', filter, { ...page, seq })
/** Returns one scene, or undefined if it no longer exists. */
export const getCartoon = async (id: number): Promise<Cartoon | undefined> => (await getCartoonList({ id }))[0]
/** The scenes to play behind lessons from files. */
export const getOfflineCartoonList = () => optionalList<Cartoon>('cartoon/getcartoons', { offline: 1 })
export const insertCartoon = (body: Body<Cartoon>) =>
  write('cartoon/insertcartoon', body, {
    cid: common.userID,
    tid: isAdministrator() ? common.sysctpictreeID : common.perctpictreeID,
  })
export const updateCartoon = (body: Body<Cartoon>, id0: number) => write('cartoon/updatecartoon', body, { id0 })
export const deleteCartoons = (ids: number[]) => write('cartoon/deletecartoons', ids)
/** The text of a scene file. `link` 1 includes pictures that the scenes refer to. */
export const downloadCartoon = (ids: number[], link: 0 | 1) => download('cartoon/downloadcartoon', ids, { link }, '下载失败！')
export const uploadCartoon = (file: File) => write('cartoon/uploadcartoon', form({ file }))
