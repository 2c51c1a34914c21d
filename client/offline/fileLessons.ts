import { withEffect } from '../../records/boxes'
import { withChildren } from '../../records/copies'
import { answerKindOn, newPage, pictureUses } from '../../records/item'
import { isPageLesson, lesson as newLesson } from '../../records/lesson'
import type { FileItem } from '../../records/lessonFile'
import { lessonstep } from '../../records/lessonstep'
import { uses } from '../../records/item0'
import { idsIn } from '../../records/links'
import { seqBehind, seqStep } from '../../records/order'
import { followsWriting } from '../../records/slots'
import { freeTitle, result, resultReplyFields } from '../../records/result'
import { soundKept } from '../../records/speech'
import { testAudio } from '../core/api/au'
import { getOfflineCartoonList } from '../core/api/cartoon'
import { Refused, withSpinner } from '../core/api/http'
import * as log from '../core/api/log'
import { common } from '../core/common'
import { canPlay } from '../core/files/canPlay'
import { copyFromDisk, fetchFile, nameWithoutExtension } from '../core/files/content'
import type { LessonSource } from '../core/lessonSource'
import { report } from '../core/report'
import { copyItems, relink } from './copies'
import {
  allItems,
  lessonOf,
  lessons,
  newID,
  placeLesson,
  placeOf,
  renumberLesson,
  itemOf,
  refuse,
  resuming,
  siblingsOf,
  assignFields,
  withReply,
} from './store'
import { clearPicture, clearSound, pictureSlotOf, putPicture, putSound, soundIn, soundSlotOf } from './media'
import { addImagePages, setDependents, newCover, newFileLesson, newFileItem, renumberByPosition, reuseMedia } from './items'
import { withCopy } from './leftOpen'
import { loadPdf } from './loadPdf'
import { createMediumUrl } from './objectUrls'
import { type PageImage, toPageImage } from './pageImage'
import { itemForReply, lessonForReply } from './replies'
import { changedSoundEffects } from './soundEffects'
import { voiceCalls } from './voices'

/** The fields that forms may set in pages, questions, elements and answers. */
const itemFields = { ...newPage, Autxt: '', Autxt0: '' }

/** Sets the boxes of elements. Those that were deleted meanwhile are skipped. */
function assignLayouts(rows: Parameters<LessonSource['updateItem0positions']>[0]) {
  const elements = new Map(allItems().map((item) => [item.ID, item]))
  for (const { id, ...row } of rows) assignFields(elements.get(id) ?? {}, row, itemFields)
}

/** Downloads a file of the server's library, which a lesson file embeds. */
const fromLibrary = (url: string) => withSpinner(fetchFile(url)).catch(() => refuse('文件读取失败！'))

/** Puts an item behind the one with the given ID in its lesson or on its page, or else behind `before`. */
function putBehind(item: FileItem, id?: number, before?: FileItem) {
  const siblings = siblingsOf(item)
  const previous = siblings.find(({ ID }) => ID === id) ?? before
  if (previous) item.Seq = seqBehind(previous, item, siblings)
}

/** The lesson source that reads and changes open lesson files in memory. */
export const fileLessons: LessonSource = {
  isFile: true,
  placeOf: (id) => placeOf(lessonOf(id)),
  async getLesson(id, _setseq, _fromwhat, _sharetreeid, lessonaudioid) {
    const find = () => lessons.value.find(({ ID }) => ID === id)
    const lesson = find() ?? (await resuming.lessons, find())
    if (lesson) return lessonForReply(lesson, lessonaudioid)
    report.error('这门课程没有打开！')
    throw new Refused()
  },
  getLessonList: async () => lessons.value.map((lesson) => lessonForReply(lesson)),
  insertLesson: withReply(async (body) => {
    const lesson = newFileLesson()
    Object.assign(lesson, await changedSoundEffects(lesson, body))
    assignFields(lesson, body, newLesson)
    if (isPageLesson(lesson.Type)) lesson.itemvs.push(newFileItem({ Lid: lesson.ID, Pid: 0, Seq: seqStep, Title: '1' }))
    placeLesson(lesson)
    return { id: lesson.ID }
  }),
  updateLesson: withReply(async (body, id) => {
    const lesson = lessonOf(id)
    Object.assign(lesson, await changedSoundEffects(lesson, body))
    assignFields(lesson, body, newLesson)
    renumberLesson(lesson)
    placeLesson(lesson)
  }),

  async getItems(filter, lessonaudioid) {
    const isMeant = (item: FileItem) =>
      'id' in filter ? item.ID === filter.id : item.Lid === filter.lid && item.Pid === filter.pid
    return allItems()
      .filter(isMeant)
      .map((item) => itemForReply(item, lessonaudioid))
  },
  insertItem: withReply((body, createitem0, media) => {
    const place = { Lid: Number(body.lid), Pid: Number(body.pid) || 0 }
    const original = allItems().find(({ ID }) => ID === media?.copyof)
    const item = original ? itemOf(copyItems([original.ID], { ...place, Seq: 0 })) : newFileItem(place)
    if (!original) siblingsOf(item).push(item)
    assignFields(item, body, itemFields)
    putBehind(item, media?.afterid)
    if (createitem0 && !item.Pid) item.itemvs.push(newCover(item))
    reuseMedia(item, media)
    renumberLesson(lessonOf(item.Lid))
    return { id: item.ID, copied: !!original }
  }),
  updateItem: withReply(async (body, id, media) => {
    const item = itemOf(id)
    const before = { ...item }
    const follows = followsWriting(item.Autxt, !!item.Aufilecontent, item.Title)
    const follows0 = followsWriting(item.Autxt0, !!item.Aufilecontent0, item.Content)
    assignFields(item, body, itemFields)
    // An element that gets another use joins the others that have it.
    putBehind(item, media?.afterid, item.Static !== before.Static && body.seq === undefined ? before : undefined)
    if (follows && body.title !== undefined && body.autxt === undefined) item.Autxt = item.Title
    if (follows0 && body.content !== undefined && body.autxt0 === undefined) item.Autxt0 = item.Content
    assignLayouts(body.layouts ?? [])
    if (item.Pid && item.Static === uses.dynamic && body.did !== undefined) setDependents(item, idsIn(String(body.did)))
    reuseMedia(item, media)
    renumberLesson(lessonOf(item.Lid))
    for (const { id: answer, title, ...files } of body.answers ?? []) await fileLessons.updateItem({ title }, answer, files)
  }),
  deleteItems: withReply((ids) => {
    for (const id of ids) {
      const item = itemOf(id)
      const siblings = siblingsOf(item)
      siblings.splice(siblings.indexOf(item), 1)
      if (item.Pid) relink(siblings, siblings, new Map())
      renumberLesson(lessonOf(item.Lid))
    }
  }),
  copyItem: withReply((ids, Lid, Seq) => ({ id: copyItems(ids, { Lid, Pid: 0, Seq }) })),
  copyItem0: withReply((ids, Pid, Seq) => ({ msg: String(copyItems(ids, { Lid: itemOf(Pid).Lid, Pid, Seq })) })),

  addItems: withReply(({ title, places = [], ...body }, Lid, Pid) => {
    const elements = title.map((text, i) => {
      const item = newFileItem({ Lid, Pid })
      assignFields(item, { ...body, ...places[i], title: text }, itemFields)
      return item
    })
    itemOf(Pid).itemvs.push(...elements)
    renumberLesson(lessonOf(Lid))
    return { msg: String(elements.at(-1)?.ID ?? 0) }
  }),
  updateItem0positions: withReply(assignLayouts),
  updateItemAll: withReply((body, ids) => {
    const { cid: _cid, lid: _lid, pid, correct, ...style } = body
    const pages = ids.map(itemOf)
    const elements = pages.flatMap(({ Type, itemvs }) =>
      itemvs.filter((element) => answerKindOn(Type, element) === (Number(correct) || 0)),
    )
    const items = Number(pid) ? elements : pages
    if (!items.length) refuse('没有可以更新的数据！')
    const fields = {}
    assignFields(fields, style, itemFields)
    for (const item of items) Object.assign(item, withEffect(item, fields))
  }),
  updateSeq: withReply((id, from, to, axis, descending) =>
    renumberByPosition(itemOf(id), from, to, axis ? 'Top0' : 'Left0', !!descending),
  ),

  uploadPicture: withCopy(async ({ ids, file }) => {
    const image = await toPageImage(file)
    for (const id of ids) putPicture(...pictureSlotOf(id), image)
    return { msg: '修改图片成功！' }
  }),
  updatePic: ({ id, file }) => fileLessons.uploadPicture({ ids: [id], file }),
  copyFromLibrary: withReply(async (ids, { Filename }) => fileLessons.uploadPicture({ ids, file: await fromLibrary(Filename) })),
  deletePicture: withReply((id) => {
    const subtitled = allItems().find(({ Vtid }) => Vtid === id)
    if (subtitled) Object.assign(subtitled, { Vtfilename: '', Vtfilecontent: '' })
    else clearPicture(...pictureSlotOf(id))
  }),
  uploadVtfile: withReply(async ({ itid, file }) => {
    const subtitles = await copyFromDisk(file)
    if (!(await subtitles.text()).startsWith('WEBVTT')) refuse('离线课件的字幕只能是WebVTT文件！')
    Object.assign(itemOf(itid), { Vtfilename: 'temp.vtt', Vtfilecontent: createMediumUrl(subtitles) })
  }),

  /** The server converts what browsers can't play, but a lesson file keeps a sound as it is. */
  uploadAudio: withReply(async ({ id, lessonaudioid, file }) => {
    if (!(await withSpinner(canPlay(file)))) refuse('浏览器不能播放这种编码的文件，请换成MP3格式！')
    return { url: await putSound(Number(id), file, Number(lessonaudioid)) }
  }),
  copyClip: withReply(async ({ Filename }, id, lessonaudioid) => ({
    url: await putSound(id, await fromLibrary(Filename), lessonaudioid),
  })),
  makeAudio: withReply(async ({ id, title: written, filename, ...spoken }, lessonaudioid, config) => {
    const before = soundIn(Number(id), lessonaudioid)
    const mayReplace = filename === undefined ? before.written : before.file === filename
    if (before.file && !mayReplace) refuse(soundKept)
    const title = `${common.realName}${new Date().toLocaleString()}离线`
    const reply = await testAudio({ ...spoken, tid: common.offlineautreeID, title }, config)
    if (!reply.url) return refuse(reply.msg ?? '')
    const file = await fetchFile(reply.url)
    if (soundIn(Number(id), lessonaudioid).file !== before.file) refuse(soundKept)
    const Txt = String(spoken.txt)
    return { url: await putSound(Number(id), file, lessonaudioid, { Txt, Written: written || Txt }) }
  }),
  deleteAudio: withReply((id, _, lessonaudioid) => clearSound(id, lessonaudioid)),
  updateAudio: withReply(({ txt, pointspeed }, id) => {
    const [item, slot] = soundSlotOf(id)
    if (txt !== undefined) item[`Autxt${slot}`] = String(txt)
    if (pointspeed !== undefined) item.Pointspeed = pointspeed
  }),
  updatePspeedm: withReply((where, speed, lesson, page) => {
    const pages = lessonOf(lesson).itemvs.filter(({ ID }) => where === 'lesson' || ID === page)
    for (const item of withChildren(pages)) item.Pointspeed = speed
  }),

  uploadItemPictures: withReply(async ({ lid, seq, forwhat, file }) => {
    const images: PageImage[] = []
    // One after another: each photo takes 50 MB while its thumbnail is drawn.
    for (const chosen of file) images.push(await toPageImage(chosen))
    addImagePages(lessonOf(lid), Number(seq), images, Number(forwhat) === pictureUses.background)
    return { msg: `成功添加 ${images.length} 张图片到课程` }
  }),
  uploadItemPdf: withReply(async ({ lid, seq, forwhat, file, ...range }) => {
    const { settlePdfRanges, renderPdfPages } = await loadPdf()
    const asked = { Pagefrom: Number(range.pagefrom), Pageto: Number(range.pageto) }
    const { ranges, leftOut } = await settlePdfRanges(file, [asked])
    const images = (await renderPdfPages(file, ranges[0]!, Number(range.dpi))).map((image) => ({
      ...image,
      title: `${nameWithoutExtension(file)}_${image.title}`,
    }))
    addImagePages(lessonOf(lid), Number(seq), images, Number(forwhat) === pictureUses.background)
    return { msg: leftOut }
  }),
  uploadItemPpt: withReply(() => refuse('PPT转换失败或没有提取到图片')),

  ...voiceCalls,

  getRunLessonstep: async ({ lessonid }) => ({ ...lessonstep, ...lessonOf(lessonid).lessonsteps[0] }),
  getRunselectcartoonList: getOfflineCartoonList,
  insertLessonlog: (lid) => log.insertLessonlog(lid, 1),
  getResultList: async ({ lessonid }) => lessonOf(lessonid).results,
  /** Replaces the record that `id` names, if it kept its title and was not saved anew in another window. */
  insertResult: withCopy((body) => {
    const { results } = lessonOf(body.lessonid)
    const opened = results.find(({ ID, Title, Cdate }) => ID === body.id && Title === body.title && Cdate === body.cdate)
    const record = opened ?? { ...result, ...resultReplyFields, ID: newID() }
    const titles = results.map(({ Title }) => Title)
    const title = opened ? opened.Title : freeTitle(String(body.title), titles)
    const saved = { id: record.ID, title, cdate: new Date().toISOString() }
    assignFields(record, { ...body, ...saved, cid: common.userID }, result)
    if (!opened) results.push(record)
    return saved
  }),
  deleteResult: withReply((id) => {
    for (const lesson of lessons.value) lesson.results = lesson.results.filter(({ ID }) => ID !== id)
  }),
}
