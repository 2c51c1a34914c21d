import type { EndpointName } from '../../../records/endpoints'
import type { Item0 } from '../../../records/item0'
import type { Body } from '../../../records/record'
import { common } from '../common'
import { type FileImport, type Import, importForm, systemFolders } from './folders'
import { type Background, type Fields, form, write } from './http'

/** Makes one element for each of the titles, in its place, otherwise like the body. `msg` is the ID of the one to select, "0" for none. */
export const addItems = (body: Body<Item0> & { title: string[]; places?: Body<Item0>[] }, lid: number, pid: number) =>
  write('item/additems', body, { lid, pid, ...systemFolders() })

/** Saves positions and sizes of elements as the designer measured them. Only the fields given change. */
export const updateItem0positions = (positions: (Body<Item0> & { id: number })[], config?: Background) =>
  write('item/updateitem0positions', positions, undefined, config)

/** Whose interval changes: the lessons' items or elements, the items listed or their elements, or the elements listed. */
type IntervalScope = 'lessonitem' | 'lessonitem0' | 'item' | 'itemitem0' | 'item0'
/** `staytime` in seconds. */
export const updateStaytimes = (ids: number[], staytime: number, what: IntervalScope) =>
  write('item/updatestaytimes', ids, { staytime, what })

/** Subtitles for the video of the element `itid`. */
export const uploadVtfile = ({ itid, file }: { itid: number; file: File }) =>
  write('item/uploadvtfile', form({ itid, cid: common.userID, file }))

type PageImport = Fields<'lid' | 'pid'>

/** The same files for the same lesson are the same import, wherever in the lesson its author stands when he tries again. */
const writePages = (endpoint: EndpointName, { seq, ...fields }: Import & PageImport & { file: File | File[] }) =>
  write(endpoint, importForm({ ...fields, seq }), undefined, { content: importForm(fields) })

/** One page for each picture or video, in the order given. */
export const uploadItemPictures = (fields: Import & PageImport & { file: File[] }) => writePages('item/uploadpictures', fields)

/** `minid` 1 gives the new records small IDs. */
type PageFile = FileImport & PageImport & { minid: number }
const uploadPages =
  (endpoint: EndpointName, withSmallIDs: EndpointName) =>
  ({ minid, ...fields }: PageFile) =>
    writePages(minid ? withSmallIDs : endpoint, fields)
export const uploadItemPdf = uploadPages('item/uploadpdf', 'item/uploadpdf1')
export const uploadItemPpt = uploadPages('item/uploadppt', 'item/uploadppt1')
