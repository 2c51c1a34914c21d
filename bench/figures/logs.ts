/*
 * Stores 200,000 log rows, then times how long two lists take to open over them.
 */
import type { Fixture } from '../main'
import { fillStore, openLists } from '../openLists'

const rows = 200_000

export default function largeLogs(fixture: Fixture) {
  fillStore(fixture, rows, ({ logs }, i) => {
    // Rows lie 100 seconds apart, so they span about 231 days; `i % 250` keeps the address valid.
    const visit = { Ip: `10.0.${i % 250}.7`, Url: 'https://school.example/', Cdate: new Date(1.7e12 + i * 1e5).toISOString() }
    logs.insert({
      ...visit,
      Played: i % 2,
      Lid: i % 500,
      Ltitle: '春天来了',
      Userid: i % 5000,
      Username: `pupil${i}`,
      Realname: '小明',
    })
  })
  return openLists(fixture, {
    访问记录: `visit log opens, ${rows} rows stored`,
    课程记录: `lesson log opens, ${rows} rows stored`,
  })
}
