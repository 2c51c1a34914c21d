import { sysNodes } from '../../records/sys'
import type { ServerContext } from '../db/context'
import { administrators, type Call, type Endpoint, type Endpoints } from '../http/endpoint'
import { type Keys, text } from '../http/values'
import { fetchToken } from '../services/outside'

/** The endpoints that fetch a new token of an outside service. They store nothing, and ignore the request's `url`. */
export function tokenEndpoints(context: ServerContext): Endpoints {
  const tokenOf = (node: number): Endpoint => ({
    roles: administrators,
    handler: ({ body }: Call<Keys<'grant_type' | 'client_id' | 'client_secret'>>) =>
      fetchToken(context, node, {
        grant_type: text(body.grant_type),
        client_id: text(body.client_id),
        client_secret: text(body.client_secret),
      }),
  })
  return {
    'sys/getaudiotoken': tokenOf(sysNodes.speechKeys),
    'sys/getocrtoken': tokenOf(sysNodes.readingKeys),
    'sys/getvilgtoken': tokenOf(sysNodes.drawingKeys),
  }
}
