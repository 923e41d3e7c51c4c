import { BRIDGE_CALLS } from '#types/bridge.ts'
import type { Group } from './group.ts'

const ANSWER = { success: false, ok: false, error: '此功能尚未提供' }

/**
 * Answers all that the page may call, for operations whose subsystem isn't built yet. Most say `success`, those of the
 * MCP servers `ok`.
 */
export const unavailableOperations: Group = Object.fromEntries(
  Object.values(BRIDGE_CALLS).map(([name]) => {
    return [name, () => ANSWER]
  }),
)
