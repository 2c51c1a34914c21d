import type { Rights } from '../testing/rights'

export default {
  //                       guest  student author    administrator
  testtoken:              ['no',  'all', 'all',    'all'],
  'sys/getpublickey':     ['all', 'all', 'all',    'all'],
  'user/login':           ['all', 'all', 'all',    'all', () => ({ body: { username: String(Math.random()) }, expectedRefusal: '用户名或密码错误！' })],
  'user/logout':          ['no',  'all', 'all',    'all'],
  'user/register':        ['all', 'all', 'all',    'all', () => ({ expectedRefusal: '密码不能少于4位！' })],
  'user/updatepassword':  ['no',  'own', 'family', 'all', ({ owner }) => ({ body: { id: owner.ID }, expectedRefusal: '密码不能少于4位！' })],
} satisfies Rights
