import type { Gateway } from './gateway.ts'
import { createSlot } from './slot.ts'

const slot = createSlot<Gateway>('gateway')

/** The process-wide gateway; none before the start-up has published it. */
export const getGatewayInstance = slot.get
export const setGlobalGatewayInstance = slot.set
