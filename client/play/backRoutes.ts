import type { LocationQuery, LocationQueryRaw, RouteLocationRaw } from 'vue-router'

const tree = ['treeid', 'treetitle', 'treeid0', 'treetitle0', 'treeid1', 'treetitle1', 'treeid2', 'treetitle2']
const list = ['lcurrentpage', 'lpagesize', 'searchtitle']
const film = ['filmid', 'filmtitle']
const department = ['deptid', 'depttitle', 'deptcode', 'dsearchtitle', 'dpagesize', 'dcurrentpage']
const records = ['from', 'userid', 'realname', ...department, 'rpagesize', 'rcurrentpage', 'rsearchtitle']

interface BackTarget {
  path: string
  /** the query keys that are passed back unchanged */
  keys: readonly string[]
  /** returns further keys, which are renamed or computed */
  extra?(query: LocationQuery, playedID?: number): LocationQueryRaw
}

const owner = ({ userid, realname, kidid, kidrealname }: LocationQuery): LocationQueryRaw =>
  Number(userid) ? { id: userid, realname } : { id: kidid, realname: kidrealname }
const resumePoint = (playedID?: number) => (playedID ? { filmlid0: String(playedID) } : {})
const toRecords: BackTarget = { path: '/kidrecord', keys: records, extra: () => ({ lid: '0', ltitle: '' }) }

const pickKeys = (query: LocationQuery, keys: readonly string[]) =>
  Object.fromEntries(keys.filter((key) => key in query).map((key) => [key, query[key]!]))

/** The screens to go back to, by the query's `from`. */
const backRoutes = {
  homelesson: { path: '/home', keys: [...tree, 'filmdir', 'activename', ...list] },
  userlesson: { path: '/homeuser', keys: [...tree, 'filmdir', 'activename', ...list] },
  homekid: { path: '/homekid', keys: [...tree, 'activename', ...list] },
  offlinefile: { path: '/offlinefile', keys: [] },
  lessonmgmt: { path: '/lessonmgmt', keys: ['cid', ...tree, ...list] },
  sharefolder: { path: '/sharefolder', keys: ['cid', ...tree, ...list, 'shareid', 'pid'] },
  userkidlesson: { path: '/userkidlesson', keys: [...tree, 'activename', ...list], extra: owner },
  userfilmlesson: {
    path: '/userfilmlesson',
    keys: [...tree, 'activename', ...film, ...list],
    extra: (query, playedID) => ({ ...owner(query), ...resumePoint(playedID) }),
  },
  kidfilmlesson: { path: '/kidfilmlesson', keys: [...film, ...list], extra: (_, playedID) => resumePoint(playedID) },
  kidmgmt: toRecords,
  home: toRecords,
  deptmgmt: toRecords,
} satisfies Record<string, BackTarget>
/** The name of a screen that opens players and editors. They lead back to it by the query's `from`. */
export type Opener = keyof typeof backRoutes

/**
 * Returns the route to the screen that opened a player or an editor, with its list state. Without an opener it leads home.
 * A player names its lesson, at which a film then resumes.
 */
export function backRoute(query: LocationQuery, playedID?: number): RouteLocationRaw {
  const from = String(query.from)
  if (!Object.hasOwn(backRoutes, from)) return '/'
  const target: BackTarget = backRoutes[from as Opener]
  return { path: target.path, query: { ...pickKeys(query, target.keys), ...target.extra?.(query, playedID) } }
}

/** Returns the route to the screen that opened the settings of a student or a lesson: its steps, items or scenes. */
export const settingsBackRoute = (query: LocationQuery): RouteLocationRaw =>
  query.from === 'kidmgmt' ? '/kidmgmt' : backRoute(query)

/** Returns the route to the screen that opened a student's results. */
export function recordsBackRoute(query: LocationQuery): RouteLocationRaw {
  if (query.from === 'deptmgmt') return { path: '/deptmgmt', query: pickKeys(query, department) }
  return query.from === 'kidmgmt' ? '/kidmgmt' : '/'
}
