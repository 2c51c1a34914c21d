import type { Item0 } from '../../records/item0'
import type { ServerContext } from '../db/context'
import { type Caller, type Call, done, type Endpoints, refuse } from '../http/endpoint'
import { idsOf, type Keys, number } from '../http/values'
import { editsLesson, visibleToStudent, readsLesson } from '../access/lessons'
import { inBody, inQuery } from '../http/idReaders'
import { itemsForReply } from './replies'

/** SQL conditions for the levels of a lesson's items. */
const levels = { pages: 'Pid = 0', elements: 'Pid <> 0', all: 'true' }

/** Endpoints for the choices that dialogs offer from a lesson: its titles with their media, its sounds and its synthetic voices. */
export function titleEndpoints(context: ServerContext): Endpoints {
  const { store, tables } = context
  const { lessons } = tables

  /** Returns items with only the columns that the dialogs show, because a lesson may have thousands of elements. */
  function titlesOf(user: Caller, lessonID: number, level: keyof typeof levels, lessonaudioid = 0) {
    const sql = `SELECT ID, Pid, Title, Static, Auid, Auid0, Picid FROM item WHERE Lid = ? AND ${levels[level]} ORDER BY Seq, ID`
    const rows = store.db.prepare(sql).all(lessonID) as Item0[]
    return itemsForReply(context, visibleToStudent(context, user, rows), lessonaudioid)
  }

  const getPageTitles = ({ user, body }: Call<Keys<'lid'>>) => titlesOf(user, number(body.lid), 'pages')
  const getElementTitles = ({ user, body }: Call<Keys<'lid'>>) => titlesOf(user, number(body.lid), 'elements')

  /** Returns every page or question with its children. Each is also its own first child, because it has sounds too. */
  function getSounds({ user, query }: Call<unknown, 'lid' | 'lessonaudioid'>) {
    const rows = titlesOf(user, number(query.lid), 'all', number(query.lessonaudioid))
    const items = new Map(
      rows.filter(({ Pid }) => !Pid).map((item) => [item.ID, { ID: item.ID, Title: item.Title, itemvs: [item] }]),
    )
    for (const row of rows) items.get(row.Pid)?.itemvs.push(row)
    return [...items.values()]
  }

  const getVoiceIDs = ({ query }: Call<unknown, 'lid'>) => lessons.get(number(query.lid))?.Voiceids ?? ''

  function deleteVoiceID({ query }: Call<unknown, 'lid' | 'voiceid'>) {
    const { ID, Voiceids } = lessons.get(number(query.lid)) ?? refuse('课程不存在！')
    const others = idsOf(Voiceids).filter((voice) => voice !== number(query.voiceid))
    lessons.update(ID, { Voiceids: others.join() })
    return done()
  }

  return {
    'lesson/getlessonitemtitles': readsLesson(context, inBody('lid'), getPageTitles),
    'lesson/getlessonitem0titles': readsLesson(context, inBody('lid'), getElementTitles),
    'lesson/getlessonitems': readsLesson(context, inQuery('lid'), getSounds),
    'lesson/getlessonvoiceids': readsLesson(context, inQuery('lid'), getVoiceIDs),
    'lesson/deletelessonvoiceid': editsLesson(context, inQuery('lid'), deleteVoiceID),
  }
}
