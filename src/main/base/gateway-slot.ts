import type { RuntimeGateway } from '#types/runtime.ts'
import { createSlot } from './slot.ts'

const slot = createSlot<RuntimeGateway>('gateway')

/** The process-wide gateway; none before the start-up has published it. */
export const getGatewayInstance = slot.get
export const setGlobalGatewayInstance = slot.set
