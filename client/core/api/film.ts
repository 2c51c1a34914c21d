import type { Film } from '../../../records/film'
import type { Lesson } from '../../../records/lesson'
import type { Body } from '../../../records/record'
import { type Background, list, write } from './http'

/** The films of a student, or one's own. */
export const getFilmTitles = (kidid?: number) => list<Film>('film/getfilmtitles', undefined, { kidid })
/** In the film's order. */
export const getFilmLessons = (filmid: number, title: string) => list<Lesson>('film/getfilmlessons', undefined, { filmid, title })
export const insertFilm = (body: Body<Film>, kidid?: number) => write('film/insertfilm', body, { kidid })
/** `lid0` moves the lesson where the film goes on, `lids` puts its lessons in order. */
export const updateFilm = (body: Body<Film>, config?: Background) => write('film/updatefilm', body, undefined, config)
export const deleteFilm = (id: number) => write('film/deletefilm', { id })
export const addFilmLessonList = (ids: number[], filmid: number) => write('film/addfilmlessons', ids, { filmid })
export const deleteFilmLessonList = (ids: number[], filmid: number) => write('film/deletefilmlessons', ids, { filmid })
