import type { Authorize } from '../../records/authorize'
import type { Body } from '../../records/record'
import type { ServerContext } from '../db/context'
import { administrators, type Call, type Endpoints, refuse } from '../http/endpoint'
import { deleteRows, insertRow, updateRow } from '../http/rowHandlers'
import { int, type Keys } from '../http/values'

/** The administrators' list of grants. `access/grants.ts` applies them. */
export function grantEndpoints({ store, tables: { authorizes } }: ServerContext): Endpoints {
  /** Dates are stored in ISO form, because they are compared as texts. */
  function withDates(form: Partial<Authorize>) {
    for (const field of ['Cdate', 'Fdate', 'Tdate'] as const)
      if (form[field]) form[field] = new Date(form[field]).toJSON() ?? refuse('日期格式错误！', field)
    return form
  }

  const getGrants = ({ body }: Call<Body<Authorize> & Keys<'adatec' | 'adatef' | 'adatet'>>) =>
    authorizes.search(body, 'ID DESC', { Cdate: body.adatec, Fdate: body.adatef, Tdate: body.adatet })

  function insertGrant({ user, body }: Call<Body<Authorize>>) {
    const form = withDates(authorizes.fields(body))
    return insertRow(authorizes, { ...form, Cid: form.Cid || user.ID, Cdate: form.Cdate ?? new Date().toISOString() })
  }

  /** A grant without a user or a record allows nothing, so its form may leave them empty. */
  const updateGrant = ({ body, query }: Call<Body<Authorize>, 'id0'>) =>
    updateRow(store, authorizes, int(query.id0), withDates(authorizes.fields(body)))

  return {
    'sys/getauthorizes': { roles: administrators, handler: getGrants },
    'sys/insertauthorize': { roles: administrators, handler: insertGrant },
    'sys/updateauthorize': { roles: administrators, handler: updateGrant },
    'sys/deleteauthorize': { roles: administrators, handler: deleteRows(authorizes) },
    'sys/deleteauthorizes': { roles: administrators, handler: deleteRows(authorizes) },
  }
}
