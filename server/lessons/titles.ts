import type { Item0 } from '../../records/item0'
import type { ServerContext } from '../db/context'
import { type Caller, type Call, done, type Endpoints, refuse } from '../http/endpoint'
import { idsOf } from '../http/values'
import { editsLesson, visibleToStudent, inBody, inQuery, readsLesson } from '../access/lessons'
import { itemsForReply } from './replies'

/** What dialogs offer to choose from a lesson: its titles with their media, its sounds, its voices. */
export function titleEndpoints(context: ServerContext): Endpoints {
  const { store, tables } = context
  const { lessons } = tables

  /** Only what the dialogs show: lessons have thousands of elements. */
  const titlesOf = (user: Caller, lesson: unknown, which: string, lessonaudioid?: unknown) =>
    itemsForReply(
      context,
      visibleToStudent(
        context,
        user,
        store.db
          .prepare(`SELECT ID, Pid, Title, Static, Auid, Auid0, Picid FROM item WHERE Lid = ? AND ${which} ORDER BY Seq, ID`)
          .all(Number(lesson)) as Item0[],
      ),
      Number(lessonaudioid),
    )

  /** Every page or question with its elements or answers, itself the first of them: it speaks too. */
  function getSounds({ user, query }: Call) {
    const rows = titlesOf(user, query.lid, '1', query.lessonaudioid)
    const items = new Map(
      rows.filter(({ Pid }) => !Pid).map((item) => [item.ID, { ID: item.ID, Title: item.Title, itemvs: [item] }]),
    )
    for (const row of rows) items.get(row.Pid)?.itemvs.push(row)
    return [...items.values()]
  }

  const getVoices = ({ query }: Call) => lessons.get(Number(query.lid))?.Voiceids ?? ''

  function forgetVoice({ query }: Call) {
    const { ID, Voiceids } = lessons.get(Number(query.lid)) ?? refuse('课程不存在！')
    const others = idsOf(Voiceids).filter((voice) => voice !== Number(query.voiceid))
    lessons.update(ID, { Voiceids: others.join() })
    return done()
  }

  return {
    'lesson/getlessonitemtitles': readsLesson(context, inBody('lid'), ({ user, body }) => titlesOf(user, body.lid, 'Pid = 0')),
    'lesson/getlessonitem0titles': readsLesson(context, inBody('lid'), ({ user, body }) => titlesOf(user, body.lid, 'Pid <> 0')),
    'lesson/getlessonitems': readsLesson(context, inQuery('lid'), getSounds),
    'lesson/getlessonvoiceids': readsLesson(context, inQuery('lid'), getVoices),
    'lesson/deletelessonvoiceid': editsLesson(context, inQuery('lid'), forgetVoice),
  }
}
