import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { BRIDGE_CALLS } from '#types/bridge.ts'
import type { Group } from './group.ts'

/**
 * Answers all that the page may call, for operations whose subsystem isn't built yet. Most say `success`, those of the
 * MCP servers `ok`.
 */
export const unavailableOperations: Group = Object.fromEntries(
  Object.values(BRIDGE_CALLS).map(([name]) => [name, refuse]),
)

function refuse() {
  const isEnglish = SystemConfigStore.getInstance().getAppSetting('language') === 'en'
  return { success: false, ok: false, error: isEnglish ? 'Not available yet' : '此功能尚未提供' }
}
