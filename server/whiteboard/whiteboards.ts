/*
 * Lists, creates, changes and deletes the boards of the calling user, each of which is created
 * together with a picture record. The three handlers that write go through `transactional`.
 * Changes and deletions check ownership first, and requests can set only the columns named here.
 */
import { pictureFolders } from '../../records/folders'
import type { Body } from '../../records/record'
import type { Whiteboard } from '../../records/whiteboard'
import { checkOwnsWhiteboards } from '../access/whiteboards'
import type { ServerContext } from '../db/context'
import { type Call, done, type Endpoints, members, refuse, transactional } from '../http/endpoint'
import { idsOf, int, text } from '../http/values'
import { addPictureSlots } from '../media/slots'

type WhiteboardCall = Call<Body<Whiteboard>, 'id0'>

/**
 * A title of spaces is trimmed to nothing and refused, as is a missing one on insertion.
 */
const checkedTitle = (title: unknown) => text(title).trim() || refuse('请输入标题！', 'Title')

/** Endpoints for a user's saved boards. A board's drawing is uploaded into its picture record. */
export function whiteboardEndpoints(context: ServerContext): Endpoints {
  const { whiteboards, pictures } = context.tables

  const getWhiteboards = ({ user }: WhiteboardCall) => addPictureSlots(context, whiteboards.where({ Cid: user.ID }), [''])

  function insertWhiteboard({ user, body }: WhiteboardCall) {
    // Checked before the first insert, so that a refused title creates no picture.
    const Title = checkedTitle(body.title)
    // The request's `tid` is ignored, since a board in a public folder could be copied by anybody.
    const picid = pictures.insert({ Cid: user.ID, Tid: pictureFolders.boardpictreeID, Title })
    // The owner is the caller, whatever the body says.
    const wbid = whiteboards.insert({ ...whiteboards.fields(body, ['Content', 'Seq']), Title, Cid: user.ID, Picid: picid })
    return done('', { wbid, picid })
  }

  function updateWhiteboard({ user, body, query }: WhiteboardCall) {
    const id = int(query.id0)
    checkOwnsWhiteboards(context, user, [id])
    // `Cid` and `Picid` are left out, so a request cannot give a board another owner or picture.
    const changes = whiteboards.fields(body, ['Title', 'Content', 'Seq', 'Width0', 'Height0'])
    // Without a title in the body the old one stays.
    if (changes.Title !== undefined) changes.Title = checkedTitle(changes.Title)
    whiteboards.update(id, changes)
    return done()
  }

  function deleteWhiteboards({ user, body }: WhiteboardCall) {
    // All the IDs are checked before the first board goes.
    checkOwnsWhiteboards(context, user, idsOf(body))
    whiteboards.remove(idsOf(body))
    return done()
  }

  return {
    'whiteboard/getwhiteboards': { roles: members, handler: getWhiteboards },
    'whiteboard/insertwhiteboard': transactional(context, members, insertWhiteboard),
    'whiteboard/updatewhiteboard': transactional(context, members, updateWhiteboard),
    'whiteboard/deletewhiteboards': transactional(context, members, deleteWhiteboards),
  }
}
