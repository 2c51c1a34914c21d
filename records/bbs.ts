import type { Picture } from './media'

/** A post on the question board: a question, or the answer to the post `Pid`. */
export const bbs = {
  ID: 0,
  Pid: 0,
  Cid: 0,
  /** the author's name at the time of writing */
  Realname: '',
  /** at most `maxPostLength` characters */
  Content: '',
  Cdate: null as string | null,
}
export const maxPostLength = 1000

/** The fields that replies add. */
export const bbsReplyFields = {
  /** the time of writing again, for the timeline */
  createTime: null as string | null,
  /** whether the caller wrote it or administers the board */
  Editable: false,
  /** the files attached to it */
  Pictures: [] as Picture[],
}

export type Bbs = typeof bbs & typeof bbsReplyFields & { children?: Bbs[] }
