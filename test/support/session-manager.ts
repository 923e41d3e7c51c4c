import path from 'node:path'
import type { Gateway, TabRegistry } from '#main/base/gateway.ts'
import { setGlobalGatewayInstance } from '#main/base/gateway-slot.ts'
import { SessionManager } from '#main/session/session-manager.ts'

/** Publishes a gateway without tabs that hands out real histories, kept below this folder. */
export function provideSessionManager(folder: string): SessionManager {
  const sessions = new SessionManager(path.join(folder, 'sessions'))
  const tabs = { getAllTabs: () => [] }
  const gateway = { ...tabs, getTabManager: () => tabs as Partial<TabRegistry> as TabRegistry }
  setGlobalGatewayInstance({ ...gateway, getSessionManager: () => sessions } as Partial<Gateway> as Gateway)
  return sessions
}
