import type { ServerContext } from '../db/context'
import { administrators, type Call, done, type Endpoints, everyone, refuse } from '../http/endpoint'
import { idsOf } from '../http/values'

/** Visits and lessons played, in one table: both are corrected and deleted the same way. */
export function logEndpoints({ store, tables: { logs, users, lessons } }: ServerContext): Endpoints {
  function write({ user, ip }: Call, row: object) {
    const { Username, Realname } = users.get(user.ID) ?? {}
    logs.insert({ ...row, ip, Userid: user.ID, Username, Realname, cdate: new Date().toISOString() })
  }

  const list =
    (Played: number) =>
    ({ body }: Call) =>
      logs.search({ ...body, Played }, 'ID DESC')

  return {
    // Every client asks this when it starts, so it marks a visit.
    testnet: {
      roles: everyone,
      handler: (call) => {
        write(call, { url: call.page })
        return 'OK'
      },
    },
    'log/insertlessonlog': {
      roles: everyone,
      handler: (call) => {
        const { lid, offline } = call.query
        write(call, { Played: 1, lid, offline, Ltitle: lessons.get(Number(lid))?.Title })
        return done()
      },
    },
    'log/getlogs': { roles: administrators, handler: list(0) },
    'log/getlogvs': { roles: administrators, handler: list(1) },
    'log/insertlog': {
      roles: administrators,
      handler: ({ user, body }) =>
        logs.get(Number(body.id)) ? refuse('ID已存在！') : done('', { id: logs.insert({ ...body, Cid: user.ID }) }),
    },
    'log/updatelog': {
      roles: administrators,
      handler: ({ body, query }) =>
        store.transaction(() => {
          const id = Number(query.id0)
          if (!logs.update(id, body)) refuse('记录不存在！')
          return logs.renumber(id, Number(body.id) || id, []) ? done() : refuse('ID已存在！')
        }),
    },
    'log/deletelog': { roles: administrators, handler: ({ body }) => done(`已删除${logs.remove(idsOf(body.id))}条记录！`) },
    'log/deletelogs': { roles: administrators, handler: ({ body }) => done(`已删除${logs.remove(idsOf(body))}条记录！`) },
  }
}
