import type { Body } from '../../../records/record'
import type { Whiteboard } from '../../../records/whiteboard'
import { common } from '../common'
import { list, write } from './http'

/** It doesn't hold up the pen. */
export const getWhiteboardList = (cid: number, seq = 0) =>
  list<Whiteboard>('whiteboard/getwhiteboards', { cid }, { tid: common.boardpictreeID, seq }, { background: true })
/** Returns the new board's ID and that of its picture. */
export const insertWhiteboard = (body: Body<Whiteboard>) =>
  write<{ wbid: number; picid: number }>('whiteboard/insertwhiteboard', body, {
    cid: common.userID,
    tid: common.sysctpictreeID,
  })
export const updateWhiteboard = (body: Body<Whiteboard>, id0: number) => write('whiteboard/updatewhiteboard', body, { id0 })
export const deleteWhiteboards = (ids: number[]) => write('whiteboard/deletewhiteboards', ids)
