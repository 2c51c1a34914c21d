/** A post on the question board: a question, or the answer to the post `Pid`. */
export const bbs = {
  ID: 0,
  Pid: 0,
  Cid: 0,
  /** the author's name at the time of writing */
  Realname: '',
  Content: '',
  Cdate: null as string | null,
}

/** What replies add: the time of writing again, for the timeline. */
export const bbsShown = { createTime: null as string | null }

export type Bbs = typeof bbs & typeof bbsShown & { children?: Bbs[] }
