import type { Rights, Fixture } from '../testing/rights'

const post = ({ context, owner }: Fixture) => context.tables.bbss.insert({ Cid: owner.ID, Content: '怎么写？' })

export default {
  //                guest  student author administrator
  'bbs/getbbss':   ['no',  'own',  'own',  'all', (fixture) => ({ body: { id: post(fixture) } })],
  'bbs/insertbbs': ['no',  'own',  'own',  'all', (fixture) => ({ body: { pid: post(fixture), content: '这样写。' } })],
  'bbs/updatebbs': ['no',  'own',  'own',  'all', (fixture) => ({ body: { id: post(fixture), content: '怎么读？' } })],
  'bbs/deletebbs': ['no',  'own',  'own',  'all', (fixture) => ({ body: { id: post(fixture) } })],
} satisfies Rights
