// The routes that the gateways call. They are no endpoints: they carry no credentials, and their formats are the gateways' own.
import type { FastifyInstance } from 'fastify'
import type { GatewayName, PayOrder } from '../../records/pay'
import type { ServerContext } from '../db/context'
import { gateways, logGatewayError } from '../services/gateways'
import type { Callbacks, Notice } from '../services/gateways/gateway'
import { refreshOrder, settle } from './settle'

const maxNoticeBytes = 2 ** 16

/** Returns the addresses of these routes. The buyer returns to the address of his `page`, where his session is stored. */
export function callbackUrls({ gateway, reference }: PayOrder, page: string): Callbacks {
  const publicUrl = process.env.PUBLIC_URL ? process.env.PUBLIC_URL.replace(/\/?$/, '/') : page
  return {
    notifyUrl: new URL(`${gateway}/notify`, publicUrl).href,
    returnUrl: new URL(`pay/return/${reference}`, page).href,
  }
}

/** Serves the gateways' notices, and the buyer's return from a gateway. */
export function serveGatewayCallbacks(app: FastifyInstance, context: ServerContext) {
  /** Returns whether the notice was genuine. It has been stored by then: a gateway repeats a notice until it is confirmed. */
  async function receive(name: GatewayName, notice: Notice) {
    try {
      const report = await gateways[name]()?.readNotice(notice)
      if (report) settle(context, name, report)
      return !!report
    } catch (error) {
      logGatewayError(name, error)
      return false
    }
  }

  app.register(async (scope) => {
    // Signatures cover the body as it was sent.
    scope.removeAllContentTypeParsers()
    scope.addContentTypeParser('*', { parseAs: 'string', bodyLimit: maxNoticeBytes }, (_, body, done) => done(null, body))
    scope.setErrorHandler((_error, _request, reply) => reply.code(400).send('fail'))

    for (const name of Object.keys(gateways) as GatewayName[]) {
      scope.post<{ Body?: string }>(`/${name}/notify`, async ({ headers, body = '' }, reply) =>
        (await receive(name, { headers, body })) ? 'success' : reply.code(400).send('fail'),
      )
    }

    // What the gateway appends to this address has passed through the buyer's hands, so the server asks for itself.
    scope.get<{ Params: { reference: string } }>('/pay/return/:reference', async ({ params: { reference } }, reply) => {
      const [order] = context.tables.payorders.where({ reference })
      if (order) await refreshOrder(context, order)
      if (!order) return reply.redirect('../../#/')
      // The page of the order says whether the money has arrived, and leads on.
      const { out_trade_no, returnurl } = order
      return reply.redirect(`../../#/alipay?${new URLSearchParams({ out_trade_no, returnurl: returnurl.slice(1) })}`)
    })
  })
}
