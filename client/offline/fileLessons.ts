import { newPage } from '../../records/item'
import { isPageLesson, lesson as newLesson } from '../../records/lesson'
import { result, resultReplyFields } from '../../records/result'
import { testAudio } from '../core/api/au'
import { Refused } from '../core/api/http'
import * as log from '../core/api/log'
import { common } from '../core/common'
import { fetchFile, nameWithoutExtension } from '../core/files/content'
import type { LessonSource } from '../core/lessonSource'
import { report } from '../core/report'
import { idsIn } from '../elements/links'
import { copyParts, relink } from './copies'
import {
  allParts,
  lessonOf,
  lessons,
  newID,
  numberAnew,
  partOf,
  partsOf,
  refuse,
  relist,
  siblingsOf,
  write,
  writes,
} from './lessons'
import { clearPicture, clearSound, pictureSlotOf, putPicture, putSound, soundSlotOf } from './media'
import { addSheets, makeAppear, newCover, newFileLesson, newPart, numberByPlace, takeMedia } from './items'
import { sheetOf } from './sheets'
import { showLesson } from './show'

/** What forms write into pages and questions, elements and answers. */
const partFields = { ...newPage, Autxt: '', Autxt0: '' }

/** The lessons of open lesson files, for those who otherwise work with the server's. */
export const fileLessons: LessonSource = {
  async getLesson(id, _setseq, _fromwhat, _sharetreeid, lessonaudioid) {
    const lesson = lessons.value.find(({ ID }) => ID === id)
    if (lesson) return showLesson(lesson, lessonaudioid)
    report.error('这门课程没有打开！')
    throw new Refused()
  },
  getLessonList: async () => lessons.value.map((lesson) => showLesson(lesson)),
  insertLesson: writes((body) => {
    const lesson = newFileLesson()
    write(lesson, body, newLesson)
    if (isPageLesson(lesson.Type)) lesson.itemvs.push(newPart({ Lid: lesson.ID, Pid: 0, Seq: 10, Title: '1' }))
    lessons.value = [...lessons.value, lesson]
    return { id: lesson.ID }
  }),
  updateLesson: writes((body, id) => {
    write(lessonOf(id), body, newLesson)
    relist()
  }),

  insertItem: writes((body, createitem0, media) => {
    const part = newPart({ Lid: Number(body.lid), Pid: Number(body.pid) || 0 })
    siblingsOf(part).push(part)
    write(part, body, partFields)
    if (createitem0 && !part.Pid) part.itemvs.push(newCover(part))
    takeMedia(part, media)
    numberAnew(lessonOf(part.Lid))
    return { id: part.ID }
  }),
  updateItem: writes((body, id, media) => {
    const part = partOf(id)
    write(part, body, partFields)
    takeMedia(part, media)
    numberAnew(lessonOf(part.Lid))
  }),
  deleteItems: writes((ids) => {
    for (const id of ids) {
      const part = partOf(id)
      const siblings = siblingsOf(part)
      siblings.splice(siblings.indexOf(part), 1)
      if (part.Pid) relink(siblings, siblings, new Map())
      numberAnew(lessonOf(part.Lid))
    }
  }),
  copyItem: writes((ids, Lid, Seq) => ({ id: copyParts(ids, { Lid, Pid: 0, Seq }) })),
  copyItem0: writes((ids, Pid, Seq) => ({ msg: String(copyParts(ids, { Lid: partOf(Pid).Lid, Pid, Seq })) })),

  addItems: writes(({ title, ...body }, Lid, Pid) => {
    const made = title.map((text) => {
      const part = newPart({ Lid, Pid })
      write(part, { ...body, title: text }, partFields)
      return part
    })
    partOf(Pid).itemvs.push(...made)
    numberAnew(lessonOf(Lid))
    return { msg: String(made.at(-1)?.ID ?? 0) }
  }),
  updateItem0positions: writes((rows) => {
    for (const { id, ...row } of rows) write(partOf(id), row, partFields)
  }),
  updateItemAll: writes((body, ids) => {
    const { cid: _cid, lid: _lid, pid, correct, ...style } = body
    const pages = ids.map(partOf)
    const elements = pages.flatMap(({ itemvs }) => itemvs).filter(({ Correct }) => Correct === (Number(correct) || 0))
    const parts = Number(pid) ? elements : pages
    if (!parts.length) refuse('没有可以更新的数据！')
    for (const part of parts) write(part, style, partFields)
  }),
  updateItemdid: writes(({ id, did }) => makeAppear(partOf(id), idsIn(String(did)))),
  updateSeq: writes((id, from, to, axis, falling) => numberByPlace(partOf(id), from, to, axis ? 'Top0' : 'Left0', !!falling)),

  uploadPicture: writes(async ({ ids, file }) => {
    const sheet = await sheetOf(file)
    for (const id of ids) putPicture(...pictureSlotOf(id), sheet)
  }),
  deletePicture: writes((id) => {
    const subtitled = allParts().find(({ Vtid }) => Vtid === id)
    if (subtitled) Object.assign(subtitled, { Vtfilename: '', Vtfilecontent: '' })
    else clearPicture(...pictureSlotOf(id))
  }),
  uploadVtfile: writes(async ({ itid, file }) => {
    if (!(await file.text()).startsWith('WEBVTT')) refuse('离线课件的字幕只能是WebVTT文件！')
    Object.assign(partOf(itid), { Vtfilename: 'temp.vtt', Vtfilecontent: URL.createObjectURL(file) })
  }),

  uploadAudio: writes(({ id, lessonaudioid, file }) => ({ url: putSound(Number(id), file, Number(lessonaudioid)) })),
  makeAudio: writes(async ({ id, ...spoken }, lessonaudioid) => {
    const title = `${common.realName}${new Date().toLocaleString()}离线`
    const reply = await testAudio({ ...spoken, tid: common.offlineautreeID, title })
    if (!reply.url) return refuse(reply.msg ?? '')
    return { url: putSound(Number(id), await fetchFile(reply.url), lessonaudioid) }
  }),
  deleteAudio: writes((id, _, lessonaudioid) => clearSound(id, lessonaudioid)),
  updateAudio: writes(({ txt, pointspeed }, id) => {
    const [part, slot] = soundSlotOf(id)
    if (txt !== undefined) part[`Autxt${slot}`] = String(txt)
    if (pointspeed !== undefined) part.Pointspeed = pointspeed
  }),
  updatePspeedm: writes((where, speed, lesson, page) => {
    const pages = lessonOf(lesson).itemvs.filter(({ ID }) => where === 'lesson' || ID === page)
    for (const part of partsOf(pages)) part.Pointspeed = speed
  }),

  uploadItemPictures: writes(async ({ lid, seq, forwhat, file }) =>
    addSheets(lessonOf(lid), Number(seq), await Promise.all(file.map(sheetOf)), Number(forwhat) === 1),
  ),
  uploadItemPdf: writes(async ({ lid, seq, forwhat, file, ...chosen }) => {
    const [from, to, dpi] = [chosen.pagefrom, chosen.pageto, chosen.dpi].map(Number) as [number, number, number]
    const { pdfSheets } = await import('./pdf')
    const sheets = (await pdfSheets(file, from, to, dpi)).map((sheet) => ({
      ...sheet,
      title: `${nameWithoutExtension(file)}_${sheet.title}`,
    }))
    addSheets(lessonOf(lid), Number(seq), sheets, Number(forwhat) === 1)
  }),
  uploadItemPpt: writes(() => refuse('PPT转换失败或没有提取到图片')),

  insertLessonlog: (lid) => log.insertLessonlog(lid, 1),
  getResultList: async ({ lessonid }) => lessonOf(lessonid).results,
  /** A title that was used in this lesson before names the record to replace. */
  insertResult: writes((body) => {
    const { results } = lessonOf(body.lessonid)
    const record = results.find(({ Title }) => Title && Title === body.title) ?? { ...result, ...resultReplyFields, ID: newID() }
    write(record, { ...body, cid: common.userID, cdate: new Date().toISOString() }, result)
    if (!results.includes(record)) results.push(record)
    return { id: record.ID }
  }),
  deleteResult: writes((id) => {
    for (const lesson of lessons.value) lesson.results = lesson.results.filter(({ ID }) => ID !== id)
  }),
}
