import { displays } from './item0'
import { pictureSlot } from './slots'

/** A lesson in a folder of a user: given to a student, or an author's favourite. */
export const selectlesson = {
  ID: 0,
  Userid: 0,
  /** a folder of the system table */
  Treeid: 0,
  Lessonid: 0,
  /** who put it there: the author of the user's family, or an administrator; it is open for as long as either may give it */
  Giverid: 0,
  /** comma list of the pages or questions that the student does NOT get */
  Itemids: '',
}

/** The fields of the lesson that replies add; `Cid` is its author. */
export const selectlessonReplyFields = {
  Ltitle: '',
  /** see `lessonTypes` */
  Ltype: 0,
  Txtpic: displays.text as number,
  Protect: 0,
  Cid: 0,
  ...pictureSlot('0'),
  ...pictureSlot('1'),
}

export type Selectlesson = typeof selectlesson &
  typeof selectlessonReplyFields & {
    /** on the first row of a list: the folder that was listed */
    treeidbak?: number
  }
