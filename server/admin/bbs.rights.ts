import type { Rights, Fixture } from '../testing/rights'

const post = ({ context, owner }: Fixture) => context.tables.bbss.insert({ Cid: owner.ID, Content: '怎么写？' })

export default {
  //                guest  student author administrator
  'bbs/getbbss':   ['no',  'own',  'own',  'all', (scene) => ({ body: { id: post(scene) } })],
  'bbs/insertbbs': ['no',  'own',  'own',  'all', (scene) => ({ body: { pid: post(scene), content: '这样写。' } })],
  'bbs/updatebbs': ['no',  'own',  'own',  'all', (scene) => ({ body: { id: post(scene), content: '怎么读？' } })],
  'bbs/deletebbs': ['no',  'own',  'own',  'all', (scene) => ({ body: { id: post(scene) } })],
} satisfies Rights
