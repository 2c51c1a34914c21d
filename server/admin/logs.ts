import { maxLogEntriesWithGuests } from '../../records/limits'
import { type Log, maxLogRows } from '../../records/log'
import type { Body } from '../../records/record'
import { shortened } from '../db/checkValue'
import type { ServerContext } from '../db/context'
import { administrators, type Call, done, type Endpoints, everyone } from '../http/endpoint'
import { BatchedList } from '../http/largeReplies'
import { deleteRows, insertRow, updateRow } from '../http/rowHandlers'
import { int } from '../http/values'

/** What a log entry is about, by its `Played`. */
const logKinds = { visit: 0, lessonPlayed: 1 }

/** The logs of visits and of lessons played. They share one table, since both are edited and deleted the same way. */
export function logEndpoints({ store, tables: { logs, users, lessons } }: ServerContext): Endpoints {
  const forgetGuests = store.db.prepare('DELETE FROM log WHERE Userid = 0 AND ID <= (SELECT max(ID) FROM log) - ?')

  function write({ user, ip }: Call, entry: Partial<Log>) {
    const { Username, Realname } = users.get(user.ID) ?? {}
    const line = shortened({ ...entry, Ip: ip, Userid: user.ID, Username, Realname, Cdate: new Date().toISOString() })
    store.tryWrite(() => logs.insert(line))
    if (!user.ID) store.tryWrite(() => forgetGuests.run(maxLogEntriesWithGuests))
  }

  /** Every client tests the connection when it starts, so that counts as a visit. */
  function testNet(call: Call) {
    write(call, { Url: call.page })
    return 'OK'
  }

  function insertLessonLog(call: Call<unknown, 'lid' | 'offline'>) {
    const { lid, offline } = call.query
    write(call, { ...logs.fields({ lid, offline }), Played: logKinds.lessonPlayed, Ltitle: lessons.get(Number(lid))?.Title })
    return done()
  }

  const list =
    (Played: number) =>
    ({ body }: Call<Body<Log>>) =>
      new BatchedList(logs.searchIDs({ ...body, played: Played }, `ID DESC LIMIT ${maxLogRows}`), (ID) =>
        logs.where({ ID }, 'ID DESC'),
      )

  const insertLog = ({ user, body }: Call<Body<Log>>) => insertRow(logs, { ...logs.fields(body), Cid: user.ID })
  /** A visit may have no user and no lesson, so its form may leave them empty. */
  const updateLog = ({ body, query }: Call<Body<Log>, 'id0'>) => updateRow(store, logs, int(query.id0), logs.fields(body))

  return {
    testnet: { roles: everyone, handler: testNet },
    'log/insertlessonlog': { roles: everyone, handler: insertLessonLog },
    'log/getlogs': { roles: administrators, handler: list(logKinds.visit) },
    'log/getlogvs': { roles: administrators, handler: list(logKinds.lessonPlayed) },
    'log/insertlog': { roles: administrators, handler: insertLog },
    'log/updatelog': { roles: administrators, handler: updateLog },
    'log/deletelog': { roles: administrators, handler: deleteRows(logs) },
    'log/deletelogs': { roles: administrators, handler: deleteRows(logs) },
  }
}
