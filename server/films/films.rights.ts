import { feeKinds } from '../../records/lesson'
import type { Fixture, Rights } from '../testing/rights'

/** A film of the owner, with one public lesson. */
function film({ context: { tables }, owner }: Fixture) {
  const lesson = tables.lessons.insert({ Feeid: feeKinds.public })
  return { body: [lesson], query: { filmid: tables.films.insert({ Userid: owner.ID, Title: '四季', Lids: String(lesson) }) } }
}

export default {
  //                         guest student author    administrator
  'film/getfilmtitles':     ['no', 'own', 'family', 'all', (fixture) => (film(fixture), { query: { kidid: fixture.owner.ID } })],
  'film/getfilmlessons':    ['no', 'own', 'family', 'all', film],
  'film/insertfilm':        ['no', 'no',  'family', 'all', ({ owner }) => ({ body: { title: '四季' }, query: { kidid: owner.ID } })],
  'film/updatefilm':        ['no', 'own', 'family', 'all', (fixture) => ({ body: { id: film(fixture).query.filmid, lid0: 1 } })],
  'film/deletefilm':        ['no', 'no',  'family', 'all', (fixture) => ({ body: { id: film(fixture).query.filmid } })],
  'film/addfilmlessons':    ['no', 'no',  'family', 'all', film],
  'film/deletefilmlessons': ['no', 'no',  'family', 'all', film],
} satisfies Rights
