import type { Fixture, Rights } from '../testing/rights'

/** The owner's settings for every lesson. */
const ofUser = ({ context, owner }: Fixture) => context.tables.lessonsteps.insert({ Userid: owner.ID })
/** A lesson of the owner, with its own settings. */
function ofLesson({ context: { tables }, owner }: Fixture) {
  const lessonid = tables.lessons.insert({ Cid: owner.ID })
  tables.lessonsteps.insert({ Lessonid: lessonid })
  return { userid: 0, lessonid }
}

export default {
  //                               guest student author    administrator
  'lessonstep/getlessonstep':     ['no', 'no', 'family', 'all', (fixture) => (ofUser(fixture), { body: { userid: fixture.owner.ID } })],
  'lessonstep/insertlessonstep':  ['no', 'no', 'family', 'all', ({ owner }) => ({ body: { userid: owner.ID, lessonid: 0 } })],
  'lessonstep/updatelessonstep':  ['no', 'no', 'family', 'all', (fixture) => ({ body: { id: 1, step1: 0 }, query: { id0: ofUser(fixture) } })],
  'lessonstep/deletelessonstep':  ['no', 'no', 'own',    'all', (fixture) => ({ body: ofLesson(fixture) })],
  'lessonstep/deletelessonsteps': ['no', 'no', 'family', 'all', (fixture) => ({ body: [ofUser(fixture)] })],
} satisfies Rights
