import { updateFilm } from '../core/api/film'
import { withoutSpinner } from '../core/api/http'
import { common } from '../core/common'

/** Rotates a film's list so that the next or previous lesson is first. Returns undefined if `lid` is not in it. */
function rotateList(list: string, lid: number, step: 1 | -1): string[] | undefined {
  const lessons = list.split(',')
  const index = lessons.indexOf(String(lid))
  if (index < 0) return undefined
  const first = (index + step + lessons.length) % lessons.length
  return [...lessons.slice(first), ...lessons.slice(0, first)]
}

/** Returns the ID of the film's next or previous lesson, and saves it as the one to resume with. */
export function turnFilm(lid: number, step: 1 | -1): number | undefined {
  const lessons = rotateList(common.filmlist, lid, step)
  if (!lessons) return undefined
  common.filmlist = lessons.join()
  common.filmlid0 = Number(lessons[0])
  // A failed save matters only the next time that the film is opened.
  void withoutSpinner(updateFilm({ id: common.filmid, lid0: common.filmlid0 })).catch(() => undefined)
  return common.filmlid0
}
