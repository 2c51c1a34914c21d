import { lessonRoot } from '../../records/folders'
import type { Item } from '../../records/item'
import { briefLesson, briefTile, tileOf, type Lesson } from '../../records/lesson'
import type { Body, PageQuery } from '../../records/record'
import { roles } from '../../records/user'
import type { ServerContext } from '../db/context'
import type { Reads } from '../db/store'
import { hashOf } from '../http/credentials'
import { authors, type Call, type Caller, done, type Endpoints, everyone, members, refuse, transactional } from '../http/endpoint'
import { idsOf, type Keys, number, text } from '../http/values'
import { foldersUnderSql } from '../db/folderTrees'
import { formerPages, frameOf } from './drawnPages'
import { insertLessons, readLessonTree } from './copies'
import { renumberLesson } from './order'
import { newLesson } from './itemTree'
import { checkUnchanged } from '../access/fixedFields'
import {
  administratorOnlyFields,
  editsLesson,
  checkFilesInFolder,
  heldLessons,
  writableFields,
  visibleToStudent,
  mayChangeLessons,
  mayCopy,
  mayPlay,
  mayRemoveLessons,
  readsLesson,
  refuseLesson,
  withheldItems,
  withSecretContent,
} from '../access/lessons'
import { noteOpening, readerOfResults } from '../access/results'
import { BatchedList, batchSizes, CompressedJson } from '../http/largeReplies'
import { MemoryCache } from '../http/memoryCache'
import { currentSender, inPieces, turnsOf, workFor } from '../http/turns'
import { limitConcurrency } from '../services/limitConcurrency'
import { grantedLessonsSql } from '../access/grants'
import { inBody, inQuery } from '../http/idReaders'
import { addPictureSlots } from '../media/slots'
import { lessonsForReply, addItemTitles, itemTreeForReply } from './replies'
import { withPageLinks } from './pageLinks'
import { deleteLessons } from './soldLessons'
import { arePresent, doneWithPresent, presentLessons } from './unfinished'

type LessonSearch = Call<Body<Lesson> & Keys<'usertree' | 'adate'>, 'seq' | 'item' | 'brief' | 'tiles' | keyof PageQuery>

const maxCachedLessonBytes = 32 * 2 ** 20

/** Endpoints that list, load, create, change, move, copy and delete whole lessons. */
export function catalogueEndpoints(context: ServerContext): Endpoints {
  const { lessons } = context.tables
  const openedLessons = new MemoryCache<{ size: number; reads?: Reads; reply: Promise<CompressedJson> }>(maxCachedLessonBytes)
  const inTurn = limitConcurrency(2, 1)

  /**
   * Searches lessons. Administrators see all; others see their own and those granted to them, or with `usertree` the platform's.
   * Anybody may have thousands of long texts, so others are served between two batches.
   */
  function* findLessons({ user, body, query }: LessonSearch): Generator<void, number[]> {
    const { usertree, cid, classify } = body
    const isAdministrator = user.Role === roles.administrator
    const ofPlatform = !isAdministrator && Number(usertree) === lessonRoot
    const isUnfiled = String(classify) === '0'
    const conditions = {
      ...body,
      cid: isAdministrator || ofPlatform ? cid : '',
      classify: isUnfiled || Number(classify) < 0 ? '' : classify,
    }
    const own = `(Cid = ${user.ID} OR ID IN (${grantedLessonsSql(user.ID)}))`
    // Lessons that are being made, or were deleted and live on for their buyers, belong to nobody.
    const visible = ofPlatform ? `Classify IN (${foldersUnderSql(lessonRoot)})` : isAdministrator ? 'Cid >= 0' : own
    // Uploads without a folder land at the root of the tree, which the tree itself doesn't show.
    const roots = [
      isAdministrator || ofPlatform ? lessonRoot : 0,
      ofPlatform ? 0 : (context.tables.users.get(user.ID)?.Usertree ?? 0),
    ]
    const among = isUnfiled ? `${visible} AND Classify IN (0, ${roots.join()})` : visible
    const order = query.seq === '1' ? 'Seq DESC, ID DESC' : undefined
    const searched = lessons.searchIDs({}, order, among)
    const found: number[] = []
    for (let at = 0; at < searched.length; at += batchSizes.largeRows) {
      const batch = searched.slice(at, at + batchSizes.largeRows)
      found.push(...lessons.searchIDs(conditions, order, `ID IN (${batch.join()})`))
      yield
    }
    const secret = lessons.fields(body).Content ? withSecretContent(context, user, found) : new Set()
    return found.filter((ID) => !secret.has(ID))
  }

  async function getLessons(call: LessonSearch) {
    const { user, body, query } = call
    function read(ids: number[], isFirst: boolean) {
      const places = new Map(ids.map((id, place) => [id, place]))
      const rows = lessons.where({ ID: ids }).toSorted((a, b) => places.get(a.ID)! - places.get(b.ID)!)
      const secret = withSecretContent(context, user, ids)
      for (const row of rows) if (secret.has(row.ID)) row.Content = ''
      if (query.tiles === '1') return addPictureSlots(context, rows.map(tileOf), ['0', '1']).map(briefTile)
      const reply = lessonsForReply(context, rows, user)
      const editable = reply.filter(({ Cid }) => user.Role === roles.administrator || Cid === user.ID)
      if (query.item === '1') addItemTitles(context, editable, false)
      // The folder is echoed as it was sent, so that the client can tell which request a reply belongs to.
      if (isFirst && reply[0]) Object.assign(reply[0], { treeidbak: body.classify })
      return query.brief === '1' ? reply.map(briefLesson) : reply
    }
    const batch = query.item === '1' ? batchSizes.wholeLessons : batchSizes.largeRows
    return new BatchedList(await inPieces(findLessons(call)), read, batch, query)
  }

  function getLesson({ user, body, query }: Call<Keys<'id'>, 'setseq' | 'lessonaudioid'>) {
    const id = number(body.id)
    if (query.setseq === '1' && mayChangeLessons(context, user, [id])) renumberLesson(context, id)
    noteOpening(context, user, id)
    return openLesson(user, id, number(query.lessonaudioid))
  }

  /**
   * Returns the lesson of a user's results to somebody who may read these. When it was taken back or its year is over, only the
   * frames of the pages that he had are left: his results have the words that he saw, and what he did.
   */
  async function getResultLesson({ user, body, query }: Call<Keys<'userid' | 'lessonid'>, 'lessonaudioid'>) {
    const id = number(body.lessonid)
    const reader = readerOfResults(context, user, number(body.userid), id)
    const frames = mayPlay(context, reader, [id]) ? undefined : await inPieces(formerPages(context, reader.ID, id))
    if (reader === user) noteOpening(context, user, id)
    return openLesson(reader, id, number(query.lessonaudioid), frames)
  }

  /** A whole class opens the same lesson, so the reply is kept until a table that it was built from changes. */
  function openLesson(user: Caller, id: number, voice: number, frames?: readonly number[]) {
    const row = lessons.get(id) ?? refuseLesson(user, '课程不存在！')
    const shown = frames ? heldLessons(context, user, user.ID, [id]).map((held) => ({ ...held, Content: '' })) : [row]
    const [lesson] = lessonsForReply(context, shown, user)
    const key = hashOf(JSON.stringify([lesson, voice, withheldItems(context, user), frames]))
    const cached = openedLessons.get(key)
    if (cached?.reads && context.store.isCurrent(cached.reads)) return cached.reply
    const reads: Reads = new Map()
    const select = (pages: Item[]) => visibleToStudent(context, user, pages).filter(({ ID }) => frames?.includes(ID) ?? true)
    function* json() {
      const pages = yield* itemTreeForReply(context, row.ID, voice)
      const parts = [`${JSON.stringify(lesson).slice(0, -1)},"itemvs":[`]
      for (const page of withPageLinks(pages, select)) {
        parts.push((parts.length > 1 ? ',' : '') + JSON.stringify(frames ? frameOf(page) : page))
        yield
      }
      return [...parts, ']}']
    }
    // A class waits for the same reply, and so neither for the other requests of whoever was first nor on his connection.
    const sender = { ...currentSender(), turns: turnsOf(0), connections: new Set<never>() }
    const reply = workFor(sender, () => inTurn(() => inPieces(context.store.noteReads(reads, json())).then(CompressedJson.of)))
    openedLessons.set(key, { size: 0, reads, reply })
    reply.then(
      ({ size }) => openedLessons.set(key, { size, reads, reply }),
      () => openedLessons.set(key, { size: 0, reply }),
    )
    return reply
  }

  function insertLesson({ user, body }: Call<Body<Lesson>>) {
    const form = writableFields(user, lessons, body)
    checkFilesInFolder(context, user, form.Classify ?? 0)
    if (form.ID && lessons.isTaken(form.ID)) refuse('ID已存在！', 'ID')
    return done('', { id: newLesson(context, user, form) })
  }

  function updateLesson({ user, body, query }: Call<Body<Lesson>, 'id0'>) {
    const lesson = lessons.get(number(query.id0)) ?? refuse('课程不存在！')
    if (user.Role !== roles.administrator) checkUnchanged(lessons, lesson, body, administratorOnlyFields)
    const form = { ...lesson, ...writableFields(user, lessons, body) }
    if (form.Classify !== lesson.Classify) checkFilesInFolder(context, user, form.Classify)
    lessons.update(lesson.ID, form)
    if (!lessons.renumber(lesson.ID, form.ID)) refuse('ID已存在！', 'ID')
    return done()
  }

  const present = ({ user, body }: Call) => presentLessons(context, user, idsOf(body))

  function moveLessons(call: Call<unknown, 'tid'>) {
    const { user, body, query } = call
    checkFilesInFolder(context, user, Number(query.tid))
    const ids = present(call)
    lessons.updateWhere({ ID: ids }, lessons.fields({ Classify: query.tid }))
    return doneWithPresent('移动', ids, idsOf(body))
  }

  /** Returns the title of an author's next copy. One that he has already gets a number: 春晓（2）. */
  function titleOfCopy(title: string, taken: ReadonlySet<string>) {
    const [, name = title, number = 1] = /^(.+)（(\d+)）$/.exec(title) ?? []
    let copy = title
    for (let next = Number(number) + 1; taken.has(copy); next++) copy = `${name}（${next}）`
    return copy
  }

  function copyLessons(call: Call<unknown, 'tid'>) {
    const { user, body, query } = call
    const ids = present(call)
    function checkedFolder() {
      checkFilesInFolder(context, user, Number(query.tid))
      return Number(query.tid)
    }
    checkedFolder()
    const reply = doneWithPresent('拷贝', ids, idsOf(body))
    if (!mayCopy(context, user, ids)) refuse('所选课程不允许复制！')
    function* trees() {
      const taken = new Set(context.store.db.prepare('SELECT Title FROM lesson WHERE Cid = ?').pluck().all(user.ID) as string[])
      for (const id of ids) {
        const lesson = readLessonTree(context, id)
        const Title = titleOfCopy(text(lesson.Title), taken)
        taken.add(Title)
        yield { ...lesson, Title }
      }
      if (!arePresent(context, ids)) refuse('课程不存在！')
    }
    return insertLessons(context, user, trees(), checkedFolder, reply)
  }

  function removeFromCatalogue({ user, body }: Call) {
    if (!mayRemoveLessons(context, user, idsOf(body))) refuse('没有权限删除该课程！')
    return deleteLessons(context, idsOf(body))
  }

  /** Returns the caller's lessons as a tree of titles, down to the elements. */
  function getComponents({ user }: Call) {
    const sql = 'SELECT ID, Title, Seq FROM lesson WHERE Cid = ? ORDER BY Seq, ID'
    const own = context.store.db.prepare(sql).all(user.ID) as Pick<Lesson, 'ID' | 'Title' | 'Seq'>[]
    const byID = new Map(own.map((lesson) => [lesson.ID, lesson]))
    const read = (ids: number[]) =>
      addItemTitles(
        context,
        ids.map((id) => byID.get(id)!),
        true,
      )
    return new BatchedList([...byID.keys()], read, batchSizes.wholeLessons)
  }

  return {
    'lesson/getlessons': { roles: everyone, handler: getLessons },
    'lesson/getlesson': readsLesson(context, inBody('id'), getLesson),
    'lesson/getresultlesson': { roles: members, handler: getResultLesson },
    'lesson/getcomponents': { roles: authors, handler: getComponents },
    'lesson/insertlesson': transactional(context, authors, insertLesson),
    'lesson/updatelesson': editsLesson(context, inQuery('id0'), updateLesson),
    'lesson/movelesson': editsLesson(context, present, moveLessons),
    'lesson/copylesson': { roles: authors, handler: copyLessons },
    'lesson/deletelessons': { roles: authors, handler: removeFromCatalogue },
  }
}
