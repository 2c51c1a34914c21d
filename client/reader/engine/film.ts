import { updateFilm } from '../../core/api/film'
import { withoutSpinner } from '../../core/api/http'
import { common } from '../../core/common'

/** A film's lessons go round in a ring; the one on show stands first. Nothing where it is none of them. */
function turnList(list: string, lid: number, step: 1 | -1): string[] | undefined {
  const lessons = list.split(',')
  const place = lessons.indexOf(String(lid))
  if (place < 0) return undefined
  const first = (place + step + lessons.length) % lessons.length
  return [...lessons.slice(first), ...lessons.slice(0, first)]
}

/** The film's next or previous lesson, where it also goes on next time. */
export function turnFilm(lid: number, step: 1 | -1): number | undefined {
  const lessons = turnList(common.filmlist, lid, step)
  if (!lessons) return undefined
  common.filmlist = lessons.join()
  common.filmlid0 = Number(lessons[0])
  // Whether that can be kept matters only next time.
  void withoutSpinner(updateFilm({ id: common.filmid, lid0: common.filmlid0 })).catch(() => undefined)
  return common.filmlid0
}
