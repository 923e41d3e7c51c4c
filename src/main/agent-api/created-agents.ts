import type { CreateTabOptions } from '#main/base/gateway.ts'
import { inTurn } from '#main/base/in-turn.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import type { GatewayService } from '#main/gateway-service/gateway-service.ts'
import { addNewTabToAgentGroup } from '#shared/agent-api/agent-groups.ts'

export interface TargetAgent {
  id: string
  title: string
  created: boolean
  /** Where a created agent was put. */
  group?: { groupId: string; groupName: string; grouped: true }
}

/** Marks the agent as the API's own, which may delete it again. Without a group name it stands in no group. */
export async function createApiAgent(
  service: GatewayService,
  title: string,
  groupName: string,
  options: Pick<CreateTabOptions, 'workPrompt' | 'workspaceDirs' | 'boundFolder'> = {},
): Promise<TargetAgent> {
  const tab = await service.createTab(title, { apiCreated: true, ...options })
  const agent = { id: tab.id, title: tab.title, created: true }
  const place = addNewTabToAgentGroup(SystemConfigStore.getInstance(), groupName, tab.id)
  if (!place) return agent
  service.notifyAgentGroupsUpdated()
  return { ...agent, group: { groupId: place.groupId, groupName: place.groupName, grouped: true } }
}

export function findAgent(
  service: GatewayService,
  field: 'id' | 'title',
  value: string,
): TargetAgent | undefined {
  const tab = service.getAllTabs().find((candidate) => candidate[field] === value)
  return tab && { id: tab.id, title: tab.title, created: false }
}

/** One after the other, so that two first requests for one name make one agent. */
export function findOrCreateAgent(
  service: GatewayService,
  title: string,
  groupName: string,
): Promise<TargetAgent> {
  return inTurn(
    `agent-api-name:${title}`,
    async () => findAgent(service, 'title', title) ?? createApiAgent(service, title, groupName),
  )
}

/** False for agents without a stored row. */
export function isApiCreated(tabId: string): boolean {
  return SystemConfigStore.getInstance().getTabConfig(tabId)?.apiCreated === true
}
