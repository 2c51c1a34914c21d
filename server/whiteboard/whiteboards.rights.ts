/*
 * Pairs every whiteboard endpoint with the access that each role should have and with a function
 * that builds a request aimed at a board of the fixture's owner.
 */
import type { Fixture, Rights } from '../testing/rights'

/**
 * Returns the new board's ID, for `id0` or the body.
 */
const board = ({ context: { tables }, owner }: Fixture) =>
  tables.whiteboards.insert({ Cid: owner.ID, Title: '板书', Picid: tables.pictures.insert({ Cid: owner.ID }) })

export default {
  //                               guest student author administrator
  'whiteboard/getwhiteboards':    ['no', 'own', 'own', 'own', (fixture) => (board(fixture), { body: { cid: fixture.owner.ID } })],
  'whiteboard/insertwhiteboard':  ['no', 'all', 'all', 'all', () => ({ body: { title: '板书' } })],
  'whiteboard/updatewhiteboard':  ['no', 'own', 'own', 'all', (fixture) => ({ body: { title: '草稿' }, query: { id0: board(fixture) } })],
  'whiteboard/deletewhiteboards': ['no', 'own', 'own', 'all', (fixture) => ({ body: [board(fixture)] })],
} satisfies Rights
