import type { Selectcartoon } from '../../records/cartoon'
import { itemFiles, lessonFiles } from '../../records/lessonFile'
import type { Lessonstep } from '../../records/lessonstep'
import type { Audio, Lessonaudio } from '../../records/media'
import { remapResult, type Result } from '../../records/result'
import type { ServerContext } from '../db/context'
import { type Caller, type Call, refuse } from '../http/endpoint'
import { nextSeq } from './order'
import { type Fields, newItem, newLesson, relink } from './itemTree'
import { itemsForReply, lessonsForReply } from './replies'

/*
 * Copies are made by taking a part as lesson files carry it and making a new one like it: one way for copies inside the
 * store, and for files that leave it and come back.
 */

/** A page, question, element or answer with all of its own. Its media are named by their files. */
export type ItemTree = Fields & { ID: number; itemvs?: ItemTree[]; audios?: Audio[] }

function nameFiles(row: Fields, files: object) {
  for (const field of Object.keys(files)) row[field] = String(row[field]).split('/').pop()
}

/** Pages, questions, elements or answers with all of their own, in the order of `ids`. */
export function readItemTrees(context: ServerContext, ids: readonly number[]): ItemTree[] {
  const { items, audios } = context.tables
  const parts: ItemTree[] = itemsForReply(context, [...items.where({ ID: ids }), ...items.where({ Pid: ids })])
  const byID = new Map(parts.map((part) => [part.ID, part]))
  const bySound = new Map<number, ItemTree>()
  for (const part of parts) {
    nameFiles(part, itemFiles)
    part.audios = []
    for (const sound of [part.Auid, part.Auid0] as number[]) if (sound) bySound.set(sound, part)
    if (part.Pid) byID.get(part.Pid as number)?.itemvs!.push(part)
    else part.itemvs = []
  }
  for (const variant of audios.where({ Alterid: [...bySound.keys()] })) bySound.get(variant.Alterid)!.audios!.push(variant)
  return ids.flatMap((id) => byID.get(id) ?? [])
}

/** The pages or questions of a lesson, read one after the other: so no lesson is too large to be copied or taken along. */
function* pagesOf(context: ServerContext, lesson: number): Generator<ItemTree> {
  const ids = context.store.db.prepare('SELECT ID FROM item WHERE Lid = ? AND Pid = 0 ORDER BY Seq, ID').pluck().all(lesson)
  for (const id of ids as number[]) yield* readItemTrees(context, [id])
}

/** Where parts go: into a lesson, or with a `Pid` onto one of its pages. `Seq` 0 is behind the last; without it they keep their own. */
export interface Destination {
  Lid: number
  Pid: number
  Seq?: number
}

/** The place that a request names: in a lesson, or on a page. */
export type DestinationReader = (context: ServerContext, call: Call) => Destination
export const inLesson: DestinationReader = ({ tables }, { query }) => {
  const { ID } = tables.lessons.get(Number(query.lessonid)) ?? refuse('目标课件不存在！')
  return { Lid: ID, Pid: 0, Seq: Number(query.seq) || 0 }
}
export const onPage: DestinationReader = ({ tables }, { query }) => {
  const { ID, Lid } = tables.items.get(Number(query.itemid)) ?? refuse('目标页面不存在！')
  return { Lid, Pid: ID, Seq: Number(query.seq) || 0 }
}

/** Makes parts like the given ones, which share nothing with them. Answers which ID became which. */
export function insertItemTrees(
  context: ServerContext,
  user: Caller,
  parts: Iterable<ItemTree>,
  place: Destination,
  voices: ReadonlyMap<number, number>,
) {
  const became = new Map<number, number>()
  if (place.Seq === 0) place = { ...place, Seq: nextSeq(context, place) }
  const add = (part: ItemTree, place: Destination) => {
    const id = newItem(context, user, { ...place }, part, voices)
    became.set(part.ID, id)
    return id
  }
  for (const part of parts) {
    const Pid = add(part, place)
    for (const child of part.itemvs ?? []) add(child, { Lid: place.Lid, Pid })
  }
  relink(context, [...became.values()], became)
  return became
}

/** The voice versions of a lesson that correspond to those given, by title. Missing ones are made. */
export function matchVoices({ tables }: ServerContext, user: Caller, voices: readonly Lessonaudio[], lesson: number) {
  const present = tables.lessonaudios.where({ Lessonid: lesson })
  return new Map(
    voices.map(({ ID, Title, Seq }) => {
      const same = present.find((voice) => voice.ID === ID) ?? present.find((voice) => voice.Title === Title)
      return [ID, same?.ID ?? tables.lessonaudios.insert({ Title, Seq, Cid: user.ID, Lessonid: lesson })]
    }),
  )
}

/** Copies pages into a lesson, or elements onto a page, in the order of `ids`. Answers which ID became which. */
export function copyItems(context: ServerContext, user: Caller, ids: readonly number[], place: Destination) {
  const parts = readItemTrees(context, ids).filter((part) => !part.Pid === !place.Pid)
  const all = parts.flatMap((part) => [part, ...(part.itemvs ?? [])])
  const used = [...new Set(all.flatMap(({ audios }) => audios!.map((variant) => variant.Lessonaudioid)))]
  const voices = matchVoices(context, user, context.tables.lessonaudios.where({ ID: used }), place.Lid)
  return insertItemTrees(context, user, parts, place, voices)
}

/** A lesson with all of its own. The learning records in a file are those of whoever takes it. */
export type LessonTree = Fields & {
  itemvs: Iterable<ItemTree>
  lessonaudios: Lessonaudio[]
  lessonsteps: Lessonstep[]
  selectcartoons: Pick<Selectcartoon, 'Cartoonid'>[]
  results: Result[]
}

/** A lesson as lesson files carry it. */
export function readLessonTree(context: ServerContext, id: number): LessonTree {
  const { lessons, lessonaudios, lessonsteps, selectcartoons } = context.tables
  const [lesson] = lessonsForReply(context, lessons.where({ ID: id })) as unknown as [Fields]
  nameFiles(lesson, lessonFiles)
  return {
    ...lesson,
    itemvs: pagesOf(context, id),
    lessonaudios: lessonaudios.where({ Lessonid: id }),
    lessonsteps: lessonsteps.where({ Lessonid: id, Userid: 0 }),
    selectcartoons: selectcartoons.where({ Lessonid: id, Userid: 0 }),
    results: [],
  }
}

/** Makes a lesson like the given one in a folder. Answers its ID. */
export function insertLessonTree(context: ServerContext, user: Caller, lesson: LessonTree, Classify: number) {
  const { lessonsteps, selectcartoons, results } = context.tables
  const price = user.Role === 1 ? {} : { Feeid: 0, Price: 0, Ownerid: 0 }
  const Lessonid = newLesson(context, user, { ...price, Classify }, lesson)
  const voices = matchVoices(context, user, lesson.lessonaudios, Lessonid)
  const became = insertItemTrees(context, user, lesson.itemvs, { Lid: Lessonid, Pid: 0 }, voices)
  for (const step of lesson.lessonsteps) lessonsteps.insert({ ...lessonsteps.fields(step), ID: 0, Userid: 0, Lessonid })
  for (const { Cartoonid } of lesson.selectcartoons) selectcartoons.insert({ Cartoonid, Cid: user.ID, Lessonid })
  for (const { Title, Result, Cdate } of lesson.results)
    results.insert({ Title, Cdate, Result: remapResult(Result, became), Lessonid, Userid: user.ID, Cid: user.ID })
  return Lessonid
}
