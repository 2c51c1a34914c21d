import { matchVoices, usedVoiceIDs, withChildren } from '../../records/copies'
import { newElement, newPage } from '../../records/item'
import { item0ReplyFields } from '../../records/item0'
import { lesson, lessonReplyFields } from '../../records/lesson'
import { type FileLesson, type FileItem, itemFiles, lessonFiles } from '../../records/lessonFile'
import { relinked } from '../../records/links'
import type { Lessonaudio } from '../../records/media'
import { seqStep } from '../../records/order'
import { remapResult } from '../../records/result'
import { common } from '../core/common'
import { lessonOf, newID, renumberLesson, itemOf, siblingsOf } from './store'

const emptyContents = (files: object) => Object.fromEntries(Object.values(files).map((content) => [content, '']))
const blankPage = { ...newPage, ...item0ReplyFields, ...emptyContents(itemFiles) }
const blankElement = { ...blankPage, ...newElement }
const blankLesson = { ...lesson, ...lessonReplyFields, ...emptyContents(lessonFiles) }

/** Returns the record with defaults for its missing and null fields. */
function withDefaults(blank: Record<string, unknown>, fields: object) {
  const record: Record<string, unknown> = { ...fields }
  for (const field in blank) record[field] ??= blank[field]
  return record
}

/** Returns a page with defaults for every field that an older file or a new record lacks, also in its elements. */
export function completeItem(fields: object, blank: Record<string, unknown> = blankPage): FileItem {
  const item = withDefaults(blank, fields) as FileItem
  item.audios ??= []
  item.itemvs = (item.itemvs ?? []).map((element) => completeItem(element, blankElement))
  return item
}

/** Some files list the default voice, which is no record. */
const voicesOf = (lesson: object) => ((lesson as Partial<FileLesson>).lessonaudios ?? []).filter((voice) => voice.ID)

/**
 * Gives the voice versions of a lesson that is being opened new IDs, because every server counts them from 1. Returns the new
 * IDs by the old ones.
 */
export function renewVoices(lesson: Partial<FileLesson>) {
  const newIDs = new Map(voicesOf(lesson).map(({ ID }) => [ID, newID()]))
  lesson.lessonaudios = voicesOf(lesson).map((voice) => ({ ...voice, ID: newIDs.get(voice.ID)! }))
  return newIDs
}

/** Completes a lesson in the same way. Its `pages` may be complete already, and their `newIDs` known. */
export function completeLesson(
  fields: object,
  pages = ((fields as Partial<FileLesson>).itemvs ?? []).map((page) => completeItem(page)),
  newIDs: ReadonlyMap<number, number> = assignNewIDs(pages, new Map()),
): FileLesson {
  const { lessonsteps, selectcartoons, results, ...own } = withDefaults(blankLesson, fields) as FileLesson
  const complete = {
    ...own,
    itemvs: pages,
    lessonaudios: voicesOf(fields),
    lessonsteps: lessonsteps ?? [],
    selectcartoons: selectcartoons ?? [],
    results: (results ?? []).map((record) => ({ ...record, ID: newID(), ...remapResult(record, newIDs) })),
  }
  setLessonID(complete, own.ID || newID())
  renumberLesson(complete)
  return complete
}

/** Gives a lesson an ID, which its items and learning records refer to. */
export function setLessonID(lesson: FileLesson, ID: number) {
  lesson.ID = ID
  for (const item of withChildren(lesson.itemvs)) item.Lid = ID
  for (const record of lesson.results) record.Lessonid = ID
}

/**
 * Gives items and their media slots new IDs, so that a new picture or sound lands in one item only, and updates what refers
 * to them. `voiceIDs` maps their voice versions to those of their lesson; a sound in a voice that no lesson lists is kept as
 * it is. Returns the new IDs by the old ones.
 */
export function assignNewIDs(items: readonly FileItem[], voiceIDs: ReadonlyMap<number, number>) {
  const newIDs = new Map<number, number>()
  for (const item of withChildren(items)) {
    const { ID, Auid, Auid0 } = item
    const own = { ID: newID(), Auid: newID(), Auid0: newID(), Picid: newID(), Picid1: newID(), Vtid: newID() }
    newIDs.set(ID, own.ID)
    item.audios = item.audios.map((variant) => ({
      ...variant,
      ID: newID(),
      Lessonaudioid: voiceIDs.get(variant.Lessonaudioid) ?? variant.Lessonaudioid,
      Alterid: variant.Alterid === Auid ? own.Auid : variant.Alterid === Auid0 ? own.Auid0 : 0,
    }))
    Object.assign(item, own)
    for (const child of item.itemvs) child.Pid = own.ID
  }
  for (const { itemvs } of items) relink(itemvs, itemvs, newIDs)
  return newIDs
}

/** Updates the links of elements after some of their siblings got new IDs or left the page; see `relinked`. */
export function relink(elements: readonly FileItem[], siblings: readonly FileItem[], newIDs: ReadonlyMap<number, number>) {
  const onPage = new Set(siblings.map(({ ID }) => ID))
  const isOnPage = (id: number) => onPage.has(id)
  for (const element of elements) Object.assign(element, relinked(element, newIDs, isOnPage))
}

/** Maps the voice versions that an item uses to those of a lesson, and adds the ones that the lesson lacks. */
function ensureVoices(item: FileItem, itemVoices: readonly Lessonaudio[], { ID: Lessonid, lessonaudios }: FileLesson) {
  const used = usedVoiceIDs([item])
  const voices = itemVoices.filter(({ ID }) => used.has(ID))
  return matchVoices(voices, lessonaudios, ({ Title }) => {
    const Seq = Math.max(0, ...lessonaudios.map((voice) => voice.Seq)) + seqStep
    const voice = { ID: newID(), Cid: common.userID, Title, Seq, Lessonid }
    lessonaudios.push(voice)
    return voice.ID
  })
}

/** Where copies go: into a lesson, or with a `Pid` onto one of its pages. `Seq` 0 appends them. */
export type Destination = Pick<FileItem, 'Lid' | 'Pid' | 'Seq'>

/** Copies pages or elements of an open lesson. Returns the first copy's ID. */
export function copyItems(ids: readonly number[], destination: Destination) {
  return insertCopies(ids.map(itemOf), (item) => lessonOf(item.Lid).lessonaudios, destination)[0]?.ID
}

/** Inserts copies of pages or elements, whose lessons have the voice versions that `voicesOf` returns. */
export function insertCopies(
  items: readonly FileItem[],
  voicesOf: (item: FileItem) => readonly Lessonaudio[],
  { Lid, Pid, Seq }: Destination,
) {
  const destination = lessonOf(Lid)
  const siblings = siblingsOf({ Lid, Pid })
  const newIDs = new Map<number, number>()
  const copies = items.map((item) => {
    const copy = structuredClone(item)
    for (const pair of assignNewIDs([copy], ensureVoices(item, voicesOf(item), destination))) newIDs.set(...pair)
    for (const copied of withChildren([copy])) copied.Lid = Lid
    siblings.push(Object.assign(copy, { Pid, Seq: Seq || Infinity }))
    return copy
  })
  if (Pid) relink(copies, siblings, newIDs)
  renumberLesson(destination)
  return copies
}
