import type { Film } from '../../records/film'
import type { Body } from '../../records/record'
import { contains } from '../../records/search'
import { roles } from '../../records/user'
import { heldLessons, mayGive, withSecretContent } from '../access/lessons'
import { filmOrRefuse } from '../access/students'
import { actsFor } from '../access/users'
import type { ServerContext } from '../db/context'
import { authors, type Call, done, type Endpoints, members, refuse, transactional } from '../http/endpoint'
import { idsOf, int, text } from '../http/values'
import { lessonsForReply } from '../lessons/replies'
import { doneWithPresent, presentLessons } from '../lessons/unfinished'
import { reordered } from './order'

type FilmCall = Call<Body<Film>, 'kidid' | 'filmid' | 'title'>

/** Endpoints for the films of an author and of his students. */
export function filmEndpoints(context: ServerContext): Endpoints {
  const { films, users } = context.tables

  /** Returns the student that a request names, or else the caller. */
  function ownerOf({ user, query }: FilmCall): number {
    const id = int(query.kidid) || user.ID
    return actsFor(context, user, id) && users.get(id) ? id : refuse('没有权限！')
  }

  function checkedTitle(title: unknown) {
    return text(title).trim() || refuse('请输入课程电影标题！', 'Title')
  }

  function getFilmLessons({ user, query }: FilmCall) {
    const film = filmOrRefuse(context, user, int(query.filmid))
    const order = idsOf(film.Lids)
    const found = heldLessons(context, user, film.Userid, order, true).filter(({ Title }) => contains(Title, text(query.title)))
    const secret = withSecretContent(context, user, order)
    for (const lesson of found) if (secret.has(lesson.ID)) lesson.Content = ''
    const byID = new Map(lessonsForReply(context, found).map((lesson) => [lesson.ID, lesson]))
    return order.flatMap((id) => byID.get(id) ?? [])
  }

  function insertFilm(call: FilmCall) {
    const { title, seq } = call.body
    return done('', { id: films.insert({ Userid: ownerOf(call), Title: checkedTitle(title), Seq: int(seq) }) })
  }

  /** `lids` puts lessons of the film in a new order. A student moves only the resume point. */
  function updateFilm({ user, body }: FilmCall) {
    const film = filmOrRefuse(context, user, int(body.id))
    const changes = films.fields(body, user.Role === roles.student ? ['Lid0'] : ['Lid0', 'Title', 'Seq'])
    if (changes.Title !== undefined) changes.Title = checkedTitle(changes.Title)
    if (user.Role !== roles.student && body.lids !== undefined)
      changes.Lids = reordered(idsOf(film.Lids), idsOf(body.lids)).join()
    films.update(film.ID, changes)
    return done()
  }

  function deleteFilm({ user, body }: FilmCall) {
    films.remove([filmOrRefuse(context, user, int(body.id)).ID])
    return done('删除成功！')
  }

  /** Appends lessons in the order given. A film has each lesson once. */
  function addFilmLessons({ user, body, query }: FilmCall) {
    const film = filmOrRefuse(context, user, int(query.filmid))
    // Unknown IDs are dropped: they would grant access to lessons that are created later.
    const added = presentLessons(context, user, idsOf(body))
    if (!mayGive(context, user, added)) refuse('没有权限使用该课程！')
    films.update(film.ID, { Lids: [...new Set([...idsOf(film.Lids), ...added])].join() })
    return doneWithPresent('选择', added, idsOf(body))
  }

  function deleteFilmLessons({ user, body, query }: FilmCall) {
    const film = filmOrRefuse(context, user, int(query.filmid))
    const [before, removed] = [idsOf(film.Lids), new Set(idsOf(body))]
    const kept = before.filter((id) => !removed.has(id))
    films.update(film.ID, { Lids: kept.join() })
    return done(`移除了${before.length - kept.length}门课程！`)
  }

  return {
    'film/getfilmtitles': { roles: members, handler: (call: FilmCall) => films.where({ Userid: ownerOf(call) }) },
    'film/getfilmlessons': { roles: members, handler: getFilmLessons },
    'film/insertfilm': transactional(context, authors, insertFilm),
    'film/updatefilm': transactional(context, members, updateFilm),
    'film/deletefilm': transactional(context, authors, deleteFilm),
    'film/addfilmlessons': transactional(context, authors, addFilmLessons),
    'film/deletefilmlessons': transactional(context, authors, deleteFilmLessons),
  }
}
