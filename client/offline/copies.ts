import { newElement, newPage } from '../../records/item'
import { item0ReplyFields } from '../../records/item0'
import { lesson, lessonReplyFields } from '../../records/lesson'
import { type FileLesson, type FileItem, itemFiles, lessonFiles } from '../../records/lessonFile'
import type { Lessonaudio } from '../../records/media'
import { remapResult } from '../../records/result'
import { common } from '../core/common'
import { cuesOf } from '../elements/cues'
import { idsIn } from '../elements/links'
import { lessonOf, lessons, newID, numberAnew, partOf, partsOf, siblingsOf } from './lessons'

const contents = (files: object) => Object.fromEntries(Object.values(files).map((content) => [content, '']))
const blankPage = { ...newPage, ...item0ReplyFields, ...contents(itemFiles) }
const blankElement = { ...blankPage, ...newElement }
const blankLesson = { ...lesson, ...lessonReplyFields, ...contents(lessonFiles) }

/** What a record leaves open, or holds nothing in, is as in a blank one. */
const filled = (blank: object, given: object) => ({
  ...blank,
  ...Object.fromEntries(Object.entries(given).filter(([, value]) => value !== null)),
})

/** A page with whatever an older file or a new record leaves open. */
export function wholePart(given: object, blank: object = blankPage): FileItem {
  const part = filled(blank, given) as FileItem
  return { ...part, audios: part.audios ?? [], itemvs: (part.itemvs ?? []).map((element) => wholePart(element, blankElement)) }
}

/** A lesson the same way. What is below it gets IDs of its own, so that a file may be open more than once. */
export function wholeLesson(given: object): FileLesson {
  const { lessonaudios, lessonsteps, selectcartoons, results, ...own } = filled(blankLesson, given) as FileLesson
  const isOpen = lessons.value.some(({ ID }) => ID === own.ID)
  const ID = own.ID && !isOpen ? own.ID : newID()
  const itemvs = (own.itemvs ?? []).map((page) => wholePart(page))
  const voices = lessonaudios ?? []
  const became = renew(itemvs, new Map(voices.map((voice) => [voice.ID, voice.ID])))
  for (const part of partsOf(itemvs)) part.Lid = ID
  const whole = {
    ...own,
    ID,
    itemvs,
    lessonaudios: voices,
    lessonsteps: lessonsteps ?? [],
    selectcartoons: selectcartoons ?? [],
    results: (results ?? []).map((record) => ({
      ...record,
      ID: newID(),
      Lessonid: ID,
      Result: remapResult(record.Result, became),
    })),
  }
  numberAnew(whole)
  return whole
}

/**
 * Gives parts IDs of their own, and their slots too: only so does a new picture or sound land in one of them and in no
 * other. What refers to them follows. Answers which ID became which.
 */
export function renew(parts: readonly FileItem[], voices: ReadonlyMap<number, number>) {
  const became = new Map<number, number>()
  for (const part of partsOf(parts)) {
    const { ID, Auid, Auid0 } = part
    const own = { ID: newID(), Auid: newID(), Auid0: newID(), Picid: newID(), Picid1: newID(), Vtid: newID() }
    became.set(ID, own.ID)
    part.audios = part.audios
      .filter(({ Lessonaudioid }) => voices.has(Lessonaudioid))
      .map((sound) => ({
        ...sound,
        ID: newID(),
        Alterid: sound.Alterid === Auid ? own.Auid : sound.Alterid === Auid0 ? own.Auid0 : 0,
        Lessonaudioid: voices.get(sound.Lessonaudioid)!,
      }))
    Object.assign(part, own)
    for (const child of part.itemvs) child.Pid = own.ID
  }
  for (const { itemvs } of parts) relink(itemvs, itemvs, became)
  return became
}

/**
 * Elements name others of their page: those that make them appear, and those that sound during a video. This follows the
 * ones that got new IDs, and drops those that do not stand on the page.
 */
export function relink(elements: readonly FileItem[], page: readonly FileItem[], became: ReadonlyMap<number, number>) {
  const there = new Set(page.map(({ ID }) => ID))
  const follow = (id: number) => [became.get(id) ?? id].find((other) => there.has(other)) ?? 0
  for (const element of elements) {
    element.Mid = idsIn(element.Mid).map(follow).filter(Boolean).join()
    // A cue may still wait for its sound.
    const cues = cuesOf(element).map((cue) => ({ ...cue, ID: cue.ID && follow(cue.ID) }))
    element.Audioids = JSON.stringify(cues.filter(({ ID }) => ID !== 0))
  }
}

/** The voice versions of a lesson that correspond to those that a part speaks in, by title. Missing ones are made. */
function matchVoices(part: FileItem, voices: readonly Lessonaudio[], { ID: Lessonid, lessonaudios }: FileLesson) {
  const used = new Set(partsOf([part]).flatMap(({ audios }) => audios.map(({ Lessonaudioid }) => Lessonaudioid)))
  return new Map(
    voices
      .filter(({ ID }) => used.has(ID))
      .map(({ ID, Title }) => {
        const same = lessonaudios.find((voice) => voice.ID === ID) ?? lessonaudios.find((voice) => voice.Title === Title)
        if (same) return [ID, same.ID]
        const Seq = Math.max(0, ...lessonaudios.map((voice) => voice.Seq)) + 10
        const voice = { ID: newID(), Cid: common.userID, Title, Seq, Lessonid }
        lessonaudios.push(voice)
        return [ID, voice.ID]
      }),
  )
}

/** Copies pages into a lesson, or elements onto a page, behind its last unless `Seq` says where. Answers the first copy's ID. */
export function copyParts(ids: readonly number[], { Lid, Pid, Seq }: Pick<FileItem, 'Lid' | 'Pid' | 'Seq'>) {
  const target = lessonOf(Lid)
  const siblings = siblingsOf({ Lid, Pid })
  const became = new Map<number, number>()
  const copies = ids.map((id) => {
    const part = partOf(id)
    const copy = structuredClone(part)
    for (const pair of renew([copy], matchVoices(part, lessonOf(part.Lid).lessonaudios, target))) became.set(...pair)
    for (const one of partsOf([copy])) one.Lid = Lid
    siblings.push(Object.assign(copy, { Pid, Seq: Seq || Infinity }))
    return copy
  })
  if (Pid) relink(copies, siblings, became)
  numberAnew(target)
  return copies[0]?.ID
}
