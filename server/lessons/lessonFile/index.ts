import { usedVoiceIDs } from '../../../records/copies'
import { lessonRoot } from '../../../records/folders'
import { roles } from '../../../records/user'
import type { ServerContext } from '../../db/context'
import { authors, type Call, done, type Endpoints, members, refuse } from '../../http/endpoint'
import { idsOf, type Keys, number } from '../../http/values'
import { rootOf } from '../../db/folderTrees'
import type { Lessonaudio } from '../../../records/media'
import { type Fields, listOf } from '../itemTree'
import { addInPieces, ensureVoices, insertLessons, insertItemTrees, inLesson, onPage, type DestinationReader } from '../copies'
import { lessonFromFile, itemTreeFromFile, readLessonFile } from './read'
import { moveResultsToFiles } from '../resultTexts'
import { streamLessons, streamItems } from './write'
import { keepsResultsOf } from '../../access/results'
import { checkFilesInFolder, lessonsOf, mayChangeLessons, mayCopy, mayDownload } from '../../access/lessons'

const uploadedPath = ({ files }: Call) => files[0]?.path ?? refuse('未获取到文件！')

/** Endpoints that download lessons, pages and elements as files, and upload such files again. */
export function lessonFileEndpoints(context: ServerContext): Endpoints {
  const { lessons, items } = context.tables

  function downloadLessons({ user, body, query }: Call<unknown, 'link' | 'rst' | 'userid'>) {
    const ids = idsOf(body).filter((id) => lessons.get(id))
    if (!mayDownload(context, user, ids)) refuse('所选课程不允许下载！')
    const student = number(query.userid) || user.ID
    if (!keepsResultsOf(context, user, student)) refuse('没有权限查看学习记录！')
    return streamLessons(context, user, ids, { embedLinked: query.link === '1', resultsOf: query.rst === '1' ? student : 0 })
  }

  function downloadItems({ user, body }: Call) {
    const ids = idsOf(body).filter((id) => items.get(id))
    if (!mayCopy(context, user, lessonsOf(context, ids))) refuse('该课程不允许下载！')
    return streamItems(context, ids)
  }

  async function uploadLessons(call: Call<Keys<'tid'>>) {
    const { user, body } = call
    checkFilesInFolder(context, user, number(body.tid))
    const folder = number(body.tid) || (user.Role === roles.administrator ? lessonRoot : rootOf(context, user.ID, 'Usertree'))
    await readLessonFile(context, uploadedPath(call), 'lesson', (records, stored) => {
      function* trees() {
        for (const record of records) yield lessonFromFile(context, record, stored)
      }
      return insertLessons(context, user, trees(), folder)
    })
    void moveResultsToFiles(context).catch(console.error)
    return done()
  }

  /**
   * Adds pages to a lesson, or elements to a page. The client reads the first one's ID from `msg`. The destination is checked
   * before the file is read and again after it, because it may have been deleted in between.
   */
  async function uploadItems(call: Call, destinationOf: DestinationReader) {
    const checkDestination = () => {
      const destination = destinationOf(context, call)
      return mayChangeLessons(context, call.user, [destination.Lid]) ? destination : refuse('没有权限修改该课程！')
    }
    checkDestination()
    const id = await readLessonFile(context, uploadedPath(call), 'item', async (records, stored) => {
      const destination = checkDestination()
      const trees = records.map((record) => itemTreeFromFile(context, record, stored))
      // The records list their voice versions. They come from another lesson, whatever lesson has the same ID here.
      const listed = records.flatMap((record) => listOf<Lessonaudio & Fields>(record.lessonaudios))
      const used = usedVoiceIDs(trees)
      const foreign = listed.filter(({ ID }) => used.has(ID)).map((voice) => ({ ...voice, Lessonid: 0 }))
      const voices = ensureVoices(context, call.user, foreign, destination.Lid)
      const newIDs = await addInPieces(context, [destination.Lid], (added) =>
        insertItemTrees(context, call.user, trees, destination, voices, added),
      )
      return newIDs.get(trees[0]!.ID)
    })
    return done(String(id), { id })
  }

  return {
    'lesson/downloadlesson': { roles: members, handler: downloadLessons },
    'lesson/downloaditem': { roles: authors, handler: downloadItems },
    'lesson/downloaditem0': { roles: authors, handler: downloadItems },
    'lesson/uploadlesson': { roles: authors, handler: uploadLessons },
    'lesson/uploaditem': { roles: authors, handler: (call) => uploadItems(call, inLesson) },
    'lesson/uploaditem0': { roles: authors, handler: (call) => uploadItems(call, onPage) },
  }
}
