import type { Rights } from '../testing/rights'

export default {
  //                          guest student author administrator
  'user/getusers':       ['no', 'own', 'family', 'all', ({ owner }) => ({ body: { id: owner.ID } })],
  'user/getuser':        ['no', 'own', 'family', 'all', ({ owner }) => ({ body: { id: owner.ID } })],
  'user/insertuser':     ['no', 'no',  'all',    'all', () => ({ body: { username: 'xiaohong', realname: '小红' } })],
  'user/updateuser':     ['no', 'own', 'family', 'all', ({ owner }) => ({ query: { id0: owner.ID }, body: { address: '北京' } })],
  'user/deleteuser':     ['no', 'no',  'own',    'all', ({ context, owner }) => ({ body: { id: context.tables.users.insert({ Pid: owner.ID }) } })],
  'user/unregisteruser': ['no', 'no',  'no',     'all', ({ context, owner }) => ({ body: { id: context.tables.users.insert({ Pid: owner.ID }) } })],
  'user/reregisteruser': ['no', 'no',  'no',     'all', ({ context, owner }) => ({ body: { id: context.tables.users.insert({ Pid: owner.ID }) } })],
  'user/getusertree':    ['no', 'own', 'family', 'all', ({ owner }) => ({ body: { id: owner.ID } })],
  'user/getusertree2':   ['no', 'own', 'family', 'all', ({ owner }) => ({ body: { id: owner.ID } })],
} satisfies Rights
