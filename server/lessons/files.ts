import { lessonRoot } from '../../records/folders'
import type { House } from '../house'
import { authors, type Call, done, type Endpoints, idsOf, refuse } from '../endpoint'
import { rootOf } from '../folders'
import { addLesson, addParts, inLesson, onPage, type Target } from './copies'
import { lessonFrom, partFrom, readFile } from './fileIn'
import { lessonsFile, partsFile } from './fileOut'
import { checkFolder, lessonsOf, mayChange, mayCopy } from './rights'

const uploaded = ({ files }: Call) => files[0]?.path ?? refuse('未获取到文件！')

/** Lessons, pages and elements as files: taken along, and brought back. */
export function fileEndpoints(house: House): Endpoints {
  const { lessons, items, lessonaudios } = house.tables

  function downloadLessons({ user, body, query }: Call) {
    const ids = idsOf(body).filter((id) => lessons.get(id))
    if (!mayCopy(house, user, ids)) refuse('所选课程不允许下载！')
    return lessonsFile(house, user, ids, query.link === '1', query.rst === '1')
  }

  function downloadParts({ user, body }: Call) {
    const ids = idsOf(body).filter((id) => items.get(id))
    if (!mayCopy(house, user, lessonsOf(house, ids))) refuse('该课程不允许下载！')
    return partsFile(house, ids)
  }

  async function uploadLessons(call: Call) {
    const { user, body } = call
    const folder = Number(body.tid) || (user.Role === 1 ? lessonRoot : rootOf(house, user.ID, 'Usertree'))
    checkFolder(house, user, folder)
    await readFile(house, uploaded(call), (records, stored) => {
      for (const record of records) addLesson(house, user, lessonFrom(house, record, stored), folder)
    })
    return done()
  }

  /**
   * Adds pages to a lesson, or elements to a page. The client looks for the first one's ID in `msg`. The place is asked for
   * again once the file is read: it may be gone by then.
   */
  async function uploadParts(call: Call, target: Target) {
    const checked = () => {
      const place = target(house, call)
      return mayChange(house, call.user, [place.Lid]) ? place : refuse('没有权限修改该课程！')
    }
    checked()
    const id = await readFile(house, uploaded(call), (records, stored) => {
      const place = checked()
      const parts = records.map((record) => partFrom(house, record, stored))
      const voices = new Map(lessonaudios.ids({ Lessonid: place.Lid }).map((id) => [id, id]))
      return addParts(house, call.user, parts, place, voices).get(parts[0]!.ID)
    })
    return done(String(id), { id })
  }

  return {
    'lesson/downloadlesson': { roles: authors, answer: downloadLessons },
    'lesson/downloaditem': { roles: authors, answer: downloadParts },
    'lesson/downloaditem0': { roles: authors, answer: downloadParts },
    'lesson/uploadlesson': { roles: authors, answer: uploadLessons },
    'lesson/uploaditem': { roles: authors, answer: (call) => uploadParts(call, inLesson) },
    'lesson/uploaditem0': { roles: authors, answer: (call) => uploadParts(call, onPage) },
  }
}
