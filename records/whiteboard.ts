import { pictureSlot } from './slots'

/** A whiteboard that a user saved. Its drawing is in its picture slot. */
export const whiteboard = { ID: 0, Cid: 0, Title: '', Content: '', Seq: 0, Picid: 0 }

/** The fields that replies add. */
export const whiteboardReplyFields = pictureSlot('')

export type Whiteboard = typeof whiteboard & typeof whiteboardReplyFields
