import type { CreateTabOptions } from '#main/base/gateway.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import type { GatewayService } from '#main/gateway-service/gateway-service.ts'
import { addNewTabToAgentGroup } from '#shared/agent-api/agent-groups.ts'

export interface GroupPlace {
  groupId: string
  groupName: string
  grouped: true
}

/** Marks the agent as the API's own, which may delete it again. Without a group name it stands in no group. */
export async function createApiAgent(
  service: GatewayService,
  title: string,
  groupName: string,
  options: Pick<CreateTabOptions, 'workPrompt' | 'workspaceDirs' | 'boundFolder'> = {},
) {
  const tab = await service.createTab(title, { apiCreated: true, ...options })
  const place = addNewTabToAgentGroup(SystemConfigStore.getInstance(), groupName, tab.id)
  if (place) service.notifyAgentGroupsUpdated()
  const group: GroupPlace | undefined = place
    ? { groupId: place.groupId, groupName: place.groupName, grouped: true }
    : undefined
  return { tab, group }
}

/** False for agents without a stored row. */
export function isApiCreated(tabId: string): boolean {
  return SystemConfigStore.getInstance().getTabConfig(tabId)?.apiCreated === true
}
