import type { Lessonstep } from '../../../records/lessonstep'
import type { Body } from '../../../records/record'
import { find, read, write } from './http'

/** With `userid` 0 the lesson's own settings, with `lessonid` 0 the student's for every lesson. */
type Pair = { userid: number; lessonid: number }

/** The record of exactly that pair. */
export const getLessonstep = (body: Pair) => find<Lessonstep>('lessonstep/getlessonstep', body)
/** What applies when the user plays the lesson. */
export const getRunLessonstep = (body: Pair & { selectlessonid?: number }) =>
  read<Lessonstep>('lessonstep/getrunlessonstep', body)
export const insertLessonstep = (body: Pair) => write('lessonstep/insertlessonstep', body)
export const updateLessonstep = (body: Body<Lessonstep>, id0: number) => write('lessonstep/updatelessonstep', body, { id0 })
export const deleteLessonstep = (body: Pair) => write('lessonstep/deletelessonstep', body)
export const deleteLessonsteps = (ids: number[]) => write('lessonstep/deletelessonsteps', ids)
