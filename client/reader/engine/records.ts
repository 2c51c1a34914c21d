import { computed, reactive } from 'vue'
import type { Readresult, Result } from '../../../records/result'
import { isDone, type ServerReply } from '../../../records/record'
import { common } from '../../core/common'
import type { LessonSource } from '../../core/lessonSource'
import { reading } from './reading'

/** Saved records of the lesson on screen, for all panes. `rID` is the one in use, 0 for none. */
export const records = reactive({ results: [] as Result[], rID: 0 })
export const resultTitle = computed(() => records.results.find(({ ID }) => ID === records.rID)?.Title ?? '')

/** Another lesson: the records of the one before are not its own, even where the list can't be read. */
export const forgetRecords = () => Object.assign(records, { results: [], rID: 0 })

/** What the child has done, as a record keeps it. */
const doneSoFar = (): Readresult => ({
  scale: common.scale,
  stars: reading.getstars,
  result: reading.result,
  handpic: reading.handpic,
  positionleft: reading.positionLeft,
  positiontop: reading.positionTop,
  heightscale: common.heightscale / 100,
})

function parse(text: string): Partial<Readresult> {
  try {
    return JSON.parse(text) ?? {}
  } catch {
    return {} // nothing that can be shown again
  }
}

/** Shows the lesson as it was when a record was saved. 0 takes what was written away; stars stay. */
export function useResult(id: number) {
  const record = records.results.find(({ ID }) => ID === id)
  Object.assign(reading, { result: [], handpic: [], haveDraw: false })
  records.rID = record?.ID ?? 0
  if (!record) return
  const { scale, heightscale, stars, result, handpic, positionleft, positiontop } = parse(record.Result)
  common.scale = scale ?? common.scale
  common.heightscale = heightscale ? Math.round(heightscale * 100) : common.heightscale
  reading.getstars = stars ?? reading.getstars
  reading.result = result ?? []
  reading.handpic = handpic ?? []
  reading.positionLeft = positionleft ?? 0
  reading.positionTop = positiontop ?? 0
}

/** The records of one lesson and person. */
export function recordsOf(source: LessonSource, userid: number, lessonid: number) {
  /** Reads the list anew. The record in use stays so; where one was just saved, it is that one. */
  async function getResults(title = resultTitle.value) {
    const results = userid ? await source.getResultList({ userid, lessonid }) : []
    // A film may have gone on meanwhile.
    if (reading.lesson?.ID !== lessonid) return
    Object.assign(records, { results, rID: results.find(({ Title }) => title && Title === title)?.ID ?? 0 })
  }

  /** Until the server has it, the work counts as unsaved. */
  async function save(title: string): Promise<ServerReply> {
    const result = JSON.stringify(doneSoFar())
    const reply = await source.insertResult({ userid: common.userID, lessonid, title, result })
    if (isDone(reply)) {
      reading.haveDraw = false
      await getResults(title)
    }
    return reply
  }

  async function remove(): Promise<ServerReply> {
    const reply = await source.deleteResult(records.rID)
    if (isDone(reply)) await getResults('')
    return reply
  }

  return { getResults, save, remove }
}
export type Records = ReturnType<typeof recordsOf>
