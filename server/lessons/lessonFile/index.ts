import { lessonRoot } from '../../../records/folders'
import type { ServerContext } from '../../db/context'
import { authors, type Call, done, type Endpoints, refuse } from '../../http/endpoint'
import { idsOf } from '../../http/values'
import { rootOf } from '../../access/folders'
import { insertLessonTree, insertItemTrees, inLesson, onPage, type DestinationReader } from '../copies'
import { lessonFrom, partFrom, readFile } from './read'
import { lessonsFile, partsFile } from './write'
import { checkFolder, lessonsOf, mayChange, mayCopy } from '../../access/lessons'

const uploaded = ({ files }: Call) => files[0]?.path ?? refuse('未获取到文件！')

/** Lessons, pages and elements as files: taken along, and brought back. */
export function fileEndpoints(context: ServerContext): Endpoints {
  const { lessons, items, lessonaudios } = context.tables

  function downloadLessons({ user, body, query }: Call) {
    const ids = idsOf(body).filter((id) => lessons.get(id))
    if (!mayCopy(context, user, ids)) refuse('所选课程不允许下载！')
    return lessonsFile(context, user, ids, query.link === '1', query.rst === '1')
  }

  function downloadParts({ user, body }: Call) {
    const ids = idsOf(body).filter((id) => items.get(id))
    if (!mayCopy(context, user, lessonsOf(context, ids))) refuse('该课程不允许下载！')
    return partsFile(context, ids)
  }

  async function uploadLessons(call: Call) {
    const { user, body } = call
    const folder = Number(body.tid) || (user.Role === 1 ? lessonRoot : rootOf(context, user.ID, 'Usertree'))
    checkFolder(context, user, folder)
    await readFile(context, uploaded(call), (records, stored) => {
      for (const record of records) insertLessonTree(context, user, lessonFrom(context, record, stored), folder)
    })
    return done()
  }

  /**
   * Adds pages to a lesson, or elements to a page. The client looks for the first one's ID in `msg`. The place is asked for
   * again once the file is read: it may be gone by then.
   */
  async function uploadParts(call: Call, target: DestinationReader) {
    const checked = () => {
      const place = target(context, call)
      return mayChange(context, call.user, [place.Lid]) ? place : refuse('没有权限修改该课程！')
    }
    checked()
    const id = await readFile(context, uploaded(call), (records, stored) => {
      const place = checked()
      const parts = records.map((record) => partFrom(context, record, stored))
      const voices = new Map(lessonaudios.ids({ Lessonid: place.Lid }).map((id) => [id, id]))
      return insertItemTrees(context, call.user, parts, place, voices).get(parts[0]!.ID)
    })
    return done(String(id), { id })
  }

  return {
    'lesson/downloadlesson': { roles: authors, handler: downloadLessons },
    'lesson/downloaditem': { roles: authors, handler: downloadParts },
    'lesson/downloaditem0': { roles: authors, handler: downloadParts },
    'lesson/uploadlesson': { roles: authors, handler: uploadLessons },
    'lesson/uploaditem': { roles: authors, handler: (call) => uploadParts(call, inLesson) },
    'lesson/uploaditem0': { roles: authors, handler: (call) => uploadParts(call, onPage) },
  }
}
