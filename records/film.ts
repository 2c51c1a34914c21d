/** Page lessons that play one after the other. */
export const film = {
  ID: 0,
  /** its owner */
  Userid: 0,
  Title: '',
  Seq: 0,
  /** the lesson at which playing resumes */
  Lid0: 0,
  /** comma list of its lessons, in their order */
  Lids: '',
}
export type Film = typeof film
