import type { Gateway } from '#main/base/gateway.ts'
import { getGatewayInstance } from '#main/base/gateway-slot.ts'

/** For operations that can't do without it: there is none before the main window exists. */
export function requireGateway(): Gateway {
  const gateway = getGatewayInstance()
  if (!gateway) throw new Error('Gateway 未初始化')
  return gateway
}
