import type { Fixture } from '../main'
import { fillStore, openLists } from '../openLists'

const count = 5000

/** Every account has its two pictures, and is a member of one of a hundred classes. */
export default function manyUsers(fixture: Fixture) {
  fillStore(fixture, count, ({ users, pictures, shares }, i) => {
    const Userid = users.insert({
      Username: `member${i}`,
      Realname: '小明',
      Picid: pictures.insert({}),
      Aipicid: pictures.insert({}),
    })
    shares.insert({ Userid, Cid: Userid, Deptid: 1 + (i % 100), Title: '进班' })
  })
  return openLists(fixture, { 用户管理: `list of ${count} users opens`, 共享查询: `list of ${count} requests opens` })
}
