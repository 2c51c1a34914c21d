/*
 * Feeds queries of opened players to `backRoute` and compares the whole route, so a key that
 * should have been dropped, such as `lid`, fails the row.
 */
import { expect, test } from 'vitest'
import { backRoute } from './backRoutes'

// Every row passes 9 as the played lesson, but only the film row returns it. `toString` exists on
// every object's prototype, hence the own-property check.
test.each([
  [
    { from: 'homelesson', treeid: '5', searchtitle: '春', lid: '7' },
    { path: '/home', query: { treeid: '5', searchtitle: '春' } },
  ],
  [
    { from: 'kidfilmlesson', filmid: '3', lcurrentpage: '2' },
    { path: '/kidfilmlesson', query: { filmid: '3', lcurrentpage: '2', filmlid0: '9' } },
  ],
  [
    { from: 'userkidlesson', kidid: '4', kidrealname: '小明' },
    { path: '/userkidlesson', query: { id: '4', realname: '小明' } },
  ],
  [
    { from: 'deptmgmt', userid: '4', deptid: '1' },
    { path: '/kidrecord', query: { from: 'deptmgmt', userid: '4', deptid: '1', lid: '0', ltitle: '' } },
  ],
  [{ lid: '7' }, '/'],
  [{ from: 'toString' }, '/'],
])('from %o', (query, route) => expect(backRoute(query, 9)).toEqual(route))
