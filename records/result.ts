/** What a student did in a lesson, kept to be shown again or gone on with. */
export const result = {
  ID: 0,
  /** whose record it is, and who saved it */
  Userid: 0,
  Cid: 0,
  Lessonid: 0,
  /** reading records only: the student's own name for it */
  Title: '',
  /** JSON: `Readresult` of a page lesson, a list of `Stepresult` of every other */
  Result: '',
  Cdate: null as string | null,
}

/** What replies add: the lesson's title, type and icon. */
export const resultReplyFields = { Ltitle: '', Ltype: 0, Pictype: 0, Picfilename: '' }

export type Result = typeof result & typeof resultReplyFields

export interface Readresult {
  scale: number
  /** pages whose star has been earned */
  stars: number[]
  result: Handresult[]
  /** one entry a page: its annotation as a PNG data URL, '' for none */
  handpic: (string | null)[]
  /** the zoom frame's corner, as fractions of the page's width and height */
  positionleft: number
  positiontop: number
  /** page height, 1 as designed */
  heightscale: number
}

/** What was written on a writing area: the element, and its picture as a PNG data URL. */
export interface Handresult {
  id: number
  pic: string
}

export interface Stepresult {
  /** the question */
  id: number
  /** right answers, and answers in all, over every step */
  c: number
  t: number
  /** the last reading as a WAV data URL, the last writing as a PNG data URL, '' for none */
  sf: string
  wf: string
}

/** A learning record names pages, questions and writing areas by their IDs: this is the record once they became others. */
export function remapResult(text: string, became: ReadonlyMap<number, number>) {
  const record = JSON.parse(text || 'null') as Stepresult[] | Readresult | null
  const follow = (entries: { id: number }[] = []) => entries.map((entry) => ({ ...entry, id: became.get(entry.id) }))
  if (Array.isArray(record)) return JSON.stringify(follow(record))
  return JSON.stringify({ ...record, stars: record?.stars?.map((id) => became.get(id)), result: follow(record?.result) })
}
