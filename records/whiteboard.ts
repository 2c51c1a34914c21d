import { pictureSlot } from './slots'

/** A whiteboard that a user keeps; what is drawn on it is its picture. */
export const whiteboard = { ID: 0, Cid: 0, Title: '', Content: '', Seq: 0, Picid: 0 }

/** What replies add. */
export const whiteboardReplyFields = pictureSlot('')

export type Whiteboard = typeof whiteboard & typeof whiteboardReplyFields
