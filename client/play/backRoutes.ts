import type { LocationQuery, LocationQueryRaw, RouteLocationRaw } from 'vue-router'

const tree = ['treeid', 'treetitle', 'treeid0', 'treetitle0', 'treeid1', 'treetitle1', 'treeid2', 'treetitle2']
const list = ['lcurrentpage', 'lpagesize', 'searchtitle']
const film = ['filmid', 'filmtitle']
const department = ['deptid', 'depttitle', 'deptcode', 'dsearchtitle', 'dpagesize', 'dcurrentpage']
const records = ['from', 'userid', 'realname', ...department, 'rpagesize', 'rcurrentpage', 'rsearchtitle']

interface Way {
  path: string
  /** what the screen gets back of the address that it opened the player with */
  keys: readonly string[]
  /** what it gets under other names */
  more?(query: LocationQuery, lid: number): LocationQueryRaw
}

const owner = ({ userid, realname, kidid, kidrealname }: LocationQuery): LocationQueryRaw =>
  userid ? { id: userid, realname } : { id: kidid, realname: kidrealname }
const toRecords: Way = { path: '/kidrecord', keys: records, more: () => ({ lid: '0', ltitle: '' }) }

/** The way back from a player, by who opened it. */
const backRoutes: Record<string, Way> = {
  homelesson: { path: '/home', keys: [...tree, 'filmdir', 'activename', ...list] },
  userlesson: { path: '/homeuser', keys: [...tree, 'filmdir', 'activename', ...list] },
  homekid: { path: '/homekid', keys: [...tree, 'activename', ...list] },
  offlinefile: { path: '/offlinefile', keys: [] },
  lessonmgmt: { path: '/lessonmgmt', keys: ['cid', ...tree, ...list] },
  sharefolder: { path: '/sharefolder', keys: ['cid', ...tree, ...list, 'shareid', 'pid'] },
  userkidlesson: { path: '/userkidlesson', keys: [...tree, 'activename', ...list], more: owner },
  userfilmlesson: {
    path: '/userfilmlesson',
    keys: [...tree, 'activename', ...film, ...list],
    more: (query, lid) => ({ ...owner(query), filmlid0: String(lid) }),
  },
  kidfilmlesson: { path: '/kidfilmlesson', keys: [...film, ...list], more: (_, lid) => ({ filmlid0: String(lid) }) },
  kidmgmt: toRecords,
  home: toRecords,
  deptmgmt: toRecords,
}

/** Where a player goes back to: whoever opened it gets its place back; a lesson opened by its address alone leads home. */
export function backRoute(query: LocationQuery, lid: number): RouteLocationRaw {
  const from = String(query.from)
  if (!Object.hasOwn(backRoutes, from)) return '/'
  const way = backRoutes[from]!
  const kept = Object.fromEntries(way.keys.filter((key) => key in query).map((key) => [key, query[key]!]))
  return { path: way.path, query: { ...kept, ...way.more?.(query, lid) } }
}
