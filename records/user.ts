import { pictureSlot } from './slots'

/** An account. One with a `Pid` is the student of the account of that ID. */
export const user = {
  ID: 0,
  Pid: 0,
  Cid: 0,
  /** 1 administrator, 2 author or parent, 3 student */
  Role: 2,
  Username: '',
  Realname: '',
  Telephone: '',
  /** 1 male, 0 female */
  Sex: 1,
  /** the day, as YYYY-MM-DD */
  Birthday: null as string | null,
  Address: '',
  Seq: 0,
  Cdate: null as string | null,
  /** 0 closed by its owner */
  Valid: 1,
  /** time of the last sign-in */
  Olright: null as string | null,
  /** what is left: pictures drawn, characters written, sound made, speech and text recognised by services */
  Aipic: 0,
  Aitoken: 0,
  Yyhc: 0,
  Yysb: 0,
  Ocr: 0,
  /** avatar, and the picture that drawn pictures follow */
  Picid: 0,
  Aipicid: 0,
}

/** The account made at the first start: it alone sets the quotas of authors and parents. */
export const chiefAdminID = 1

/** What replies add. A password is never among it. */
export const userShown = { ...pictureSlot(''), Aipicfilename: '' }

export type User = typeof user & typeof userShown & { /** in the reply to a sign-in only */ Token?: string; children?: User[] }
