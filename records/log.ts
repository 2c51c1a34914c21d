/** A visit, or a lesson that somebody played. */
export const log = {
  ID: 0,
  /** 1 a lesson played, 0 a visit */
  Played: 0,
  Ip: '',
  Url: '',
  Lid: 0,
  /** the lesson's title at the time of playing */
  Ltitle: '',
  /** 1: played from a lesson file */
  Offline: 0,
  Userid: 0,
  Username: '',
  Realname: '',
  Cid: 0,
  Cdate: null as string | null,
}
export type Log = typeof log

/** A search of a log returns at most this many rows, the newest. Logs grow without end, and lists are loaded whole. */
export const maxLogRows = 10_000
