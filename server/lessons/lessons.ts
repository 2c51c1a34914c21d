import { lessonRoot } from '../../records/folders'
import type { Lesson } from '../../records/lesson'
import type { House } from '../house'
import { authors, type Call, done, type Endpoints, everyone, idsOf, refuse } from '../endpoint'
import { foldersUnder } from '../folders'
import { addLesson, lessonOf } from './copies'
import { followInLists, numberAnew } from './order'
import { newLesson, removeLessons } from './parts'
import { changing, checkFolder, formOf, given, inBody, inQuery, listed, mayChange, mayCopy, playing } from './rights'
import { showLessons, showTitles, showTree } from './show'

export function catalogueEndpoints(house: House): Endpoints {
  const { lessons } = house.tables

  /** An administrator sees all lessons, everybody else his own or the platform's. */
  function getLessons({ user, body, query }: Call) {
    const { usertree, id, cid, title, classify, feeid, content, type, adate } = body
    const ofPlatform = user.Role !== 1 && Number(usertree) === lessonRoot
    const author = user.Role === 1 || ofPlatform ? cid : user.ID
    const filter = { id, cid: author, title, feeid, content, type, classify: classify < 0 ? '' : classify, adate }
    let rows = lessons.search(filter, query.seq === '1' ? 'Seq DESC, ID DESC' : undefined)
    if (ofPlatform) {
      const folders = new Set(foldersUnder(house, lessonRoot))
      rows = rows.filter((lesson) => folders.has(lesson.Classify))
    }
    const shown = showLessons(house, rows)
    const own = shown.filter(({ Cid }) => user.Role === 1 || Cid === user.ID)
    if (query.item === '1') showTitles(house, own, false)
    if (shown[0]) shown[0].treeidbak = classify
    return shown
  }

  function getLesson({ user, body, query }: Call) {
    const row = lessons.get(Number(body.id)) ?? refuse('课程不存在！')
    if (query.setseq === '1' && mayChange(house, user, [row.ID])) numberAnew(house, row.ID)
    const items = showTree(house, row.ID, Number(query.lessonaudioid))
    return { ...(showLessons(house, [row])[0] as Lesson), itemvs: given(house, user, items) }
  }

  function insertLesson({ user, body }: Call) {
    const form = formOf(user, lessons, body)
    checkFolder(house, user, form.Classify ?? 0)
    if (form.ID && lessons.get(form.ID)) refuse('ID已存在！')
    return done('', { id: newLesson(house, user, form) })
  }

  function updateLesson({ user, body, query }: Call) {
    const lesson = lessons.get(Number(query.id0)) ?? refuse('课程不存在！')
    const form = { ...lesson, ...formOf(user, lessons, body) }
    if (form.Classify !== lesson.Classify) checkFolder(house, user, form.Classify)
    lessons.update(lesson.ID, form)
    if (!lessons.renumber(lesson.ID, form.ID, ['Lid', 'Lid0', 'Lessonid'])) refuse('ID已存在！')
    followInLists(house, 'film', 'Lids', lesson.ID, form.ID)
    return done()
  }

  function moveLessons({ user, body, query }: Call) {
    checkFolder(house, user, Number(query.tid))
    for (const id of idsOf(body)) lessons.update(id, { Classify: query.tid })
    return done()
  }

  function copyLessons({ user, body, query }: Call) {
    const [ids, folder] = [idsOf(body), Number(query.tid)]
    checkFolder(house, user, folder)
    if (!mayCopy(house, user, ids)) refuse('所选课程不允许复制！')
    for (const id of ids) if (lessons.get(id)) addLesson(house, user, lessonOf(house, id), folder)
    return done()
  }

  function deleteLessons({ body }: Call) {
    return done(`删除了${removeLessons(house, idsOf(body))}门课程！`)
  }

  /** The asker's lessons as a tree of titles, down to the elements. */
  const getComponents = ({ user }: Call) => {
    const own = lessons.where({ Cid: user.ID }).map(({ ID, Title, Seq }) => ({ ID, Title, Seq }))
    return showTitles(house, own, true)
  }

  return {
    'lesson/getlessons': { roles: everyone, answer: getLessons },
    'lesson/getlesson': playing(house, inBody('id'), getLesson),
    'lesson/getcomponents': { roles: authors, answer: getComponents },
    'lesson/insertlesson': { roles: authors, answer: (call) => house.store.whole(() => insertLesson(call)) },
    'lesson/updatelesson': changing(house, inQuery('id0'), updateLesson),
    'lesson/movelesson': changing(house, listed, moveLessons),
    'lesson/copylesson': { roles: authors, answer: (call) => house.store.whole(() => copyLessons(call)) },
    'lesson/deletelessons': changing(house, listed, deleteLessons),
  }
}
