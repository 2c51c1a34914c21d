import { pictureSlot } from './slots'

/**
 * A whiteboard that a user saved. Its drawing is in its picture slot. `Width0` and `Height0` are the size on screen in which it
 * was left, 0 for that of the picture.
 */
export const whiteboard = { ID: 0, Cid: 0, Title: '', Content: '', Seq: 0, Picid: 0, Width0: 0, Height0: 0 }

/** The fields that replies add. */
export const whiteboardReplyFields = pictureSlot('')

export type Whiteboard = typeof whiteboard & typeof whiteboardReplyFields
