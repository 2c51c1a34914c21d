import type { AnswerChange } from '../../../records/answers'
import type { Item, item } from '../../../records/item'
import type { Item0, item0 } from '../../../records/item0'
import { type DeletionEffects, type Lesson, type lesson, type LessonTile, wholeLesson, wholeTile } from '../../../records/lesson'
import { type Body, type ListPage, type PageQuery, pick } from '../../../records/record'
import type { Result, SavedResult, SavedWork } from '../../../records/result'
import { common } from '../common'
import { type FileImport, importForm, lessonFolders, systemFolders } from './folders'
import { type Background, download, type Fields, type Filter, form, isRefusal, list, post, read, write } from './http'
import { newKey } from './writeKeys'

type LessonFilter = Body<typeof lesson> & Filter<'usertree' | 'adate'>

/** `seq` 1 reverses the order, `item` 1 gives each lesson its items. */
export const getLessonList = async (filter: LessonFilter, seq?: 0 | 1, item?: 0 | 1) =>
  (await list<Partial<Lesson>>('lesson/getlessons', filter, { seq, item, brief: 1 })).map(wholeLesson)

/** The same lessons with only what their tiles show: a catalogue may have thousands. */
export const getLessonTiles = async (filter: LessonFilter) =>
  (await list<Partial<LessonTile>>('lesson/getlessons', filter, { tiles: 1 })).map(wholeTile)

/** Only a page of the lessons, and their number. */
export async function getLessonPage(filter: LessonFilter, seq: 0 | 1, page: PageQuery) {
  const { total, rows } = await read<ListPage<Partial<Lesson>>>('lesson/getlessons', filter, { ...page, seq, brief: 1 })
  return { total, rows: rows.map(wholeLesson) }
}
export async function getTilePage(filter: LessonFilter, page: PageQuery) {
  const { total, rows } = await read<ListPage<Partial<LessonTile>>>('lesson/getlessons', filter, { ...page, tiles: 1 })
  return { total, rows: rows.map(wholeTile) }
}

/**
 * The lesson with its items. `setseq` 1 numbers pages and elements anew; `fromwhat` is 0 for editors, 1 for players;
 * `sharetreeid` is the shared folder that it was opened from.
 */
export const getLesson = (id: number, setseq?: 0 | 1, fromwhat?: 0 | 1, sharetreeid?: number, lessonaudioid?: number) =>
  read<Lesson>('lesson/getlesson', { id }, { setseq, uid: common.userID, fromwhat, sharetreeid, lessonaudioid })

/** Returns the lesson of a user's results, for everybody who may read these. */
export const getResultLesson = (userid: number, lessonid: number, lessonaudioid = 0) =>
  read<Lesson>('lesson/getresultlesson', { userid, lessonid }, { lessonaudioid })

/** Returns whether the server lets the user open a lesson. A refusal is not shown. */
export const mayOpenLesson = async (id: number) => !isRefusal(await post('lesson/getlesson', { id }))

export const insertLesson = (body: Body<Lesson>) => write('lesson/insertlesson', body, { cid: common.userID, ...lessonFolders() })
export const updateLesson = (body: Body<Lesson>, id0: number) => write('lesson/updatelesson', body, { id0 })
export const deleteLessons = (ids: number[]) => write('lesson/deletelessons', ids)
/** Returns what deleting these lessons would mean for others. */
export const getDeletionEffects = (ids: number[]) => read<DeletionEffects>('lesson/getdeletioneffects', ids)
export const moveLesson = (ids: number[], tid: number) => write('lesson/movelesson', ids, { tid })
export const copyLesson = (ids: number[], tid: number) => write('lesson/copylesson', ids, { tid })

/** The JSON text of a lesson file. `link` 1 embeds pictures that the lessons refer to, `rst` 1 adds the learning records. */
/** With `rst` 1 the file has the learning records of a user, by default one's own. */
export const downloadLesson = (ids: number[], link: 0 | 1, rst: 0 | 1, userid?: number) =>
  download('lesson/downloadlesson', ids, { link, rst, userid }, '下载失败！')

/** Files the lessons of a lesson file in the folder `tid`, 0 the user's own root. */
export const uploadLesson = (fields: { tid: number; file: File }) => write('lesson/uploadlesson', form(fields))

/** One lesson for each range of pages. */
type LessonImport = FileImport & Fields<'classify'> & { lessons: readonly { Title: string; Pagefrom: number; Pageto: number }[] }
const lessonForm = ({ lessons, file, ...fields }: LessonImport) =>
  importForm({ ...fields, lessons: JSON.stringify(lessons), file })

// Names that end in 1 give the new records small IDs.
export const uploadLessonPdf = (fields: LessonImport) => write('lesson/uploadpdf', lessonForm(fields))
export const uploadLessonPdf1 = (fields: LessonImport) => write('lesson/uploadpdf1', lessonForm(fields))
export const uploadLessonPpt = (fields: LessonImport) => write('lesson/uploadppt', lessonForm(fields))
export const uploadLessonPpt1 = (fields: LessonImport) => write('lesson/uploadppt1', lessonForm(fields))

// Items (pages and questions) and their elements and answers are one kind of record to the server.

type ItemBody = Body<Item & Item0>
type ItemFilter = Body<typeof item & typeof item0> & Filter<'adate'>

/** With `pid` 0 a lesson's items, with an item's ID its elements. `seq` 1 reverses the order. */
export const getItemList = <R extends Item | Item0>(filter: ItemFilter, seq?: 0 | 1) =>
  list<R>('lesson/getitems', filter, { seq })

/**
 * Returns one page, question, element or answer, or all of a lesson (`pid` 0) or page, with the sounds of a voice version, for
 * work in the background.
 */
export const getItems = (filter: { id: number } | { lid: number; pid: number }, lessonaudioid: number) =>
  list<Item & Item0>(
    'lesson/getitems',
    pick(filter as { id: number; lid: number; pid: number }, ['id', 'lid', 'pid']),
    { lessonaudioid },
    { silent: true, background: true },
  )

/**
 * Stored media to begin with: files to copy, and a picture record to refer to. With `afterid` the item goes behind that page or
 * element, wherever this has moved since it was loaded.
 */
type Media = { aufilename?: string; aufilename0?: string; picfilename?: string; piclinkid?: number; afterid?: number }

/**
 * With `createitem0` a new page gets an element for its background picture. With `copyof`, the ID of an element of any lesson,
 * the new one has all its media, and the reply says `copied` unless that element is gone.
 */
export const insertItem = (body: ItemBody, createitem0 = false, media?: Media & { copyof?: number }) =>
  write<{ copied: boolean }>('lesson/insertitem', body, {
    cid: common.userID,
    ...lessonFolders(),
    createitem0,
    ...media,
    pointspeed: common.pointspeed,
  })
/**
 * What changes together with an element: layouts on its page, and the static elements that appear with it, a comma list. With a
 * question the answers change that were made from it.
 */
type Companions = { layouts?: (Body<Item0> & { id: number })[]; did?: unknown; answers?: AnswerChange[] }
export const updateItem = (body: ItemBody & Companions, id0: number, media?: Media) =>
  write('lesson/updateitem', body, { id0, ...media })

/** Writes the body's fields into the items `ids`, or, unless its `pid` is 0, into their elements of the same `correct`. */
export const updateItemAll = (body: ItemBody, ids: number[]) => write('lesson/updateitemall', body, { ids: ids.join() })

/** Numbers a page's elements anew from one `Seq` to another: `seq1` 0 by left edge, 1 by top edge; `seq2` 1 descending. */
export const updateSeq = (itemid: number, seqfrom: number, seqto: number, seq1: 0 | 1, seq2: 0 | 1) =>
  write('lesson/updateitemseq', undefined, { itemid, seqfrom, seqto, seq1, seq2 })

export const deleteItems = (ids: number[]) => write('lesson/deleteitems', ids)
/** Empties the items, which stay. */
export const deleteItem0s = (ids: number[]) => write('lesson/deleteitem0s', ids)

/** Makes answers from the questions listed, or from their answers. */
export const createItem0 = (ids: number[], fromwhat: 'item' | 'item0', lid: number) =>
  write('lesson/createitem0', ids, { fromwhat, lid, ...systemFolders() })

export const copyItem = (ids: number[], lessonid: number, seq: number) => write('lesson/copyitem', ids, { lessonid, seq })
/** `msg` is the new element's ID. */
export const copyItem0 = (ids: number[], itemid: number, seq: number) => write('lesson/copyitem0', ids, { itemid, seq })

/** Pages and elements as lesson files hold them, with their media. */
export const downloadItem = (ids: number[]) => list<Item>('lesson/downloaditem', ids)
export const downloadItem0 = (ids: number[]) => list<Item0>('lesson/downloaditem0', ids)
/** `file`: a JSON list of one such record. */
export const uploadItem = (file: Blob, lessonid: number, seq: number) =>
  write('lesson/uploaditem', form({ file }), { lessonid, seq })
/** `msg` is the new element's ID. */
export const uploadItem0 = (file: Blob, itemid: number, seq: number) =>
  write('lesson/uploaditem0', form({ file }), { itemid, seq })

/** A lesson with its pages, a page with its elements, or an element. */
export interface Component {
  ID: number
  Title: string
  Seq: number
  itemvs?: Component[]
}
/** The user's own lessons. */
export const getComponentList = () => list<Component>('lesson/getcomponents')

type Titled = Pick<Item, 'ID' | 'Title' | 'Auid' | 'Autxt' | 'Aufilename' | 'Auid0' | 'Autxt0' | 'Aufilename0'> &
  Pick<Item, 'Picid' | 'Pictitle' | 'Pictype' | 'Picfilename' | 'Piclinkid'>
export const getLessonItemTitleList = (lid: number) => list<Titled>('lesson/getlessonitemtitles', { lid })
export const getLessonItem0TitleList = (lid: number) => list<Titled>('lesson/getlessonitem0titles', { lid })

type Voiced = Pick<Item0, 'ID' | 'Title' | 'Static' | 'Auid' | 'Auid0' | 'Aufilename' | 'Auwritten' | 'Aufilename0'>
/** Items with their elements, and what each says in a voice version. */
export const getLessonitems = (lid: number, fromwhat: 0 | 1, lessonaudioid: number) =>
  list<Pick<Item, 'ID' | 'Title'> & { itemvs: Voiced[] }>('lesson/getlessonitems', undefined, { lid, fromwhat, lessonaudioid })

/** Comma list of the voices that have spoken in the lesson. */
export const getLessonvoiceids = async (lid: number) =>
  String(await read<string | number>('lesson/getlessonvoiceids', undefined, { lid }))
export const deleteLessonvoiceid = (lid: number, voiceid: number) =>
  write('lesson/deletelessonvoiceid', undefined, { lid, voiceid })

/** `ltypes`: comma list of lesson types. With an `id` only that record has its `Result`. */
export const getResultList = (filter: Filter<'id' | 'userid' | 'lessonid' | 'ltitle' | 'ltypes'>, config?: Background) =>
  list<Result>('lesson/getresults', filter, undefined, config)
/**
 * With the `id` and `cdate` of the own result that the student went on with, it is replaced unless it was changed since. So is what
 * a save with the same `savekey` has stored, and each save is a write of its own: who takes back a stroke may send the first again.
 */
export const insertResult = (body: Body<Result> & SavedWork) =>
  write<SavedResult>('lesson/insertresult', body, { cid: common.userID }, { content: newKey() })
export const deleteResult = (id: number) => write('lesson/deleteresult', { id })
export const deleteResults = (ids: number[]) => write('lesson/deleteresults', ids)
