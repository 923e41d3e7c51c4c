import type { Gateway } from './gateway.ts'
import { createSlot } from './slot.ts'

const slot = createSlot<Gateway>('gateway')

/** The process-wide gateway; none before the start-up has published it. */
export const getGatewayInstance = slot.get
export const setGlobalGatewayInstance = slot.set

/** For what can't do without it. */
export function requireGateway(): Gateway {
  const gateway = getGatewayInstance()
  if (!gateway) throw new Error('Gateway 未初始化')
  return gateway
}
