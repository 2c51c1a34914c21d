import type { GatewayName } from '../../../records/pay'
import { alipay } from './alipay'
import type { Gateway } from './gateway'
import { wxpay } from './wxpay'

/** Each function returns its gateway, or undefined if the server's settings lack it. */
export const gateways = { alipay, wxpay } satisfies Record<GatewayName, () => Gateway | undefined>

/** Logs only the message: the errors of the gateways' libraries carry the whole request, with its keys. */
export const logGatewayError = (name: GatewayName, error: unknown) => console.error(`${name}: ${(error as Error).message}`)
