/*
 * Lists who may call the endpoints for scenes and for the choices of scenes, with a request for
 * each. The requests insert the rows they name: a scene of the fixture's owner, or a choice made
 * for that owner.
 */
import type { Fixture, Rights } from '../testing/rights'

const scene = ({ context, owner }: Fixture) => context.tables.cartoons.insert({ Cid: owner.ID, Title: '荷塘' })
const publicScene = ({ context }: Fixture) => context.tables.cartoons.insert({ Feeid: 1 })
/** A choice for the owner in every lesson. */
const choice = (fixture: Fixture) => fixture.context.tables.selectcartoons.insert({ Userid: fixture.owner.ID, Cartoonid: scene(fixture) })
/**
 * The comma operator inserts the choice first and then returns the request for its pair of user
 * and lesson. A `lessonid` of 0 means all lessons.
 */
const chosen = (fixture: Fixture) => (choice(fixture), { body: { userid: fixture.owner.ID, lessonid: 0 } })

/**
 * The upload is called without a file. Its refusal comes from the handler, so getting it shows
 * that the role was let through. A new choice names a public scene, so that the result depends on
 * the user it is for and not on who owns the scene.
 */
export default {
  //                                     guest student author    administrator
  'cartoon/getcartoons':                ['no', 'own', 'own',    'all', (fixture) => ({ body: { id: scene(fixture) } })],
  'cartoon/insertcartoon':              ['no', 'no',  'all',    'all', () => ({ body: { title: '荷塘' } })],
  'cartoon/updatecartoon':              ['no', 'no',  'own',    'all', (fixture) => ({ body: { title: '竹林' }, query: { id0: scene(fixture) } })],
  'cartoon/deletecartoons':             ['no', 'no',  'own',    'all', (fixture) => ({ body: [scene(fixture)] })],
  'cartoon/downloadcartoon':            ['no', 'no',  'no',     'all', (fixture) => ({ body: [scene(fixture)] })],
  'cartoon/uploadcartoon':              ['no', 'no',  'no',     'all', () => ({ expectedRefusal: '未获取到文件！' })],

  'selectcartoon/getselectcartoons':    ['no', 'no',  'family', 'all', chosen],
  'selectcartoon/getrunselectcartoons': ['no', 'own', 'family', 'all', chosen],
  'selectcartoon/insertselectcartoon':  ['no', 'no',  'family', 'all', (fixture) => ({ body: { userid: fixture.owner.ID, ids: String(publicScene(fixture)) } })],
  'selectcartoon/deleteselectcartoon':  ['no', 'no',  'family', 'all', chosen],
  'selectcartoon/deleteselectcartoons': ['no', 'no',  'family', 'all', (fixture) => ({ body: [choice(fixture)] })],
} satisfies Rights
