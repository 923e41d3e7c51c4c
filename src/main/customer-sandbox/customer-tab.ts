import type { Boundary } from '#main/base/boundary.ts'
import { getGatewayInstance } from '#main/base/gateway-slot.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { getBoundaryForTab } from '#main/utils/path-security.ts'
import { CUSTOMER_SERVICE_ID } from '#shared/constants/agents.ts'
import type { CustomerRules } from './prepared-command.ts'

/** Whether outsiders drive the tab. A failing look-up fails the call: it must not lift the sandbox. */
export function isCustomerServiceTab(tabId: string): boolean {
  const tabs = getGatewayInstance()?.getTabManager().getAllTabs()
  const tab = tabs?.find(({ id }) => id === tabId) ?? SystemConfigStore.getInstance().getTabConfig(tabId)
  return tab?.connectorId === CUSTOMER_SERVICE_ID
}

export function readCustomerRules(tabId: string, workspaceDir: string): CustomerRules {
  const store = SystemConfigStore.getInstance()
  return {
    ...store.getWorkspaceSettings(),
    workspaceDir,
    skillWhitelist: store.getTabConfig(tabId)?.skillWhitelist ?? [],
    boundary: limitChecks(getBoundaryForTab(tabId)),
  }
}

/** Each takes the disk, and a short line can name the files of a large folder thousands of times. */
const MAX_CHECKS = 5000

function limitChecks(boundary: Boundary): Boundary {
  let checks = 0
  return { ...boundary, allows: (target) => ++checks <= MAX_CHECKS && boundary.allows(target) }
}
