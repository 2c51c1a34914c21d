import { rotateLessons } from '../../records/film'
import { updateFilm } from '../core/api/film'
import { common } from '../core/common'

/** Saves the lesson with which the current film resumes. A failure matters only the next time that the film is opened. */
export const saveResumePoint = (lid0: number) =>
  void updateFilm({ id: common.filmid, lid0 }, { background: true, silent: true }).catch(() => undefined)

/** Returns the ID of the film's next or previous lesson, and saves it as the one to resume with. */
export function turnFilm(lid: number, step: 1 | -1): number | undefined {
  const lessons = rotateLessons(common.filmlist.split(',').map(Number), lid, step)
  if (!lessons.length) return undefined
  common.filmlist = lessons.join()
  common.filmlid0 = lessons[0]!
  saveResumePoint(common.filmlid0)
  return common.filmlid0
}
